/*
 * Builds the section icons in the form of Lucide icons, so they take the same props, such as size
 * and stroke width. They combine a lightly filled shape with, in some of them, lines on top.
 */
import { createLucideIcon, type LucideIconNode } from 'lucide-react';

/**
 * The keys "body" and "lines" tell the paths of an icon apart, so an icon can have one of each.
 */
const body = (d: string): LucideIconNode => ['path', { d, fill: 'currentColor', fillOpacity: 0.2, key: 'body' }];
const lines = (d: string): LucideIconNode => ['path', { d, key: 'lines' }];
/**
 * Rounded square shared by the icons for recent items and the account.
 */
const square = body(
  'M8.5 3h7A5.5 5.5 0 0 1 21 8.5v7a5.5 5.5 0 0 1-5.5 5.5h-7A5.5 5.5 0 0 1 3 15.5v-7A5.5 5.5 0 0 1 8.5 3Z',
);

export const RecentIcon = createLucideIcon('Recent', [square, lines('M10 11.5v5M7.5 14h5')]);

export const ExportsIcon = createLucideIcon('Exports', [
  body('M8.5 3H14l7 7v5.5a5.5 5.5 0 0 1-5.5 5.5h-7A5.5 5.5 0 0 1 3 15.5v-7A5.5 5.5 0 0 1 8.5 3Z'),
  lines('M14 3v4a3 3 0 0 0 3 3h4M10 11v6m-2.5-2.5L10 17l2.5-2.5'),
]);

export const SharesIcon = createLucideIcon('Shares', [body('M12 3a9 9 0 1 0 9 9'), lines('m12 12 9-9m-5 0h5v5')]);

export const ProjectsIcon = createLucideIcon('Projects', [
  body('M3 8a4 4 0 0 1 4-4h2.2l2.6 3H17a4 4 0 0 1 4 4v5a4 4 0 0 1-4 4H7a4 4 0 0 1-4-4Z'),
]);

export const PinnedIcon = createLucideIcon('Pinned', [body('M5 7a4 4 0 0 1 4-4h6a4 4 0 0 1 4 4v14l-7-4.5L5 21Z')]);

export const AccountIcon = createLucideIcon('Account', [
  square,
  lines('M15 10.5a3 3 0 1 1-6 0 3 3 0 0 1 6 0ZM7 20.5c.5-2.5 2.5-4 5-4s4.5 1.5 5 4'),
]);
