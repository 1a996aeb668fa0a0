import type { ClipboardContent } from '../desktop-records';

/** What a page says to the runtime. */
export type PageMessage =
  | ['invoke', callId: number, channel: string, args: unknown[]]
  | ['send', channel: string, args: unknown[]]
  | ['ask', callId: number, question: PageQuestion]
  | ['done', noticeId: number, answer?: boolean]
  | ['cursor', name: string]
  | ['title', title: string]
  | ['copied', text: string]
  | ['end desktop stream', streamId: number]
  | ['stop picking']
  | ['close window']
  | ['open window', url: string, frameName: string, features: string];

/** What the page-side runtime itself wants to know or do. */
export type PageQuestion =
  | { kind: 'permission'; name: string; mediaTypes?: ('audio' | 'video')[] }
  | { kind: 'desktop stream'; streamId: number; request: DesktopStreamRequest }
  /** Answered with "#rrggbb", or null when the person gives up. */
  | { kind: 'pick color' }
  | { kind: 'read clipboard' }
  | { kind: 'write clipboard'; text: string };

/** What the runtime says to a page. */
export type RuntimeMessage =
  | ['answer', callId: number, value: unknown]
  | ['failure', callId: number, message: string]
  | ['push', channel: string, args: unknown[]]
  | ['focus', isFocused: boolean]
  | ['desktop picture', streamId: number, jpeg: ArrayBuffer]
  | ['files', noticeId: number, files: PickedFile[]]
  /** Did the page keep the last key for itself? */
  | ['key kept?', noticeId: number]
  | ['paste', noticeId: number, content: ClipboardContent];

/** A picture stream of a display or a window. */
export interface DesktopStreamRequest {
  sourceId: string;
  frameRate: number;
  maxWidth?: number;
  maxHeight?: number;
}

/** A file that the person is about to give to the page, which by itself never learns paths. */
export interface PickedFile {
  path: string;
  name: string;
  size: number;
  lastModified: number;
}

/** What the runtime tells a page before its first script runs. */
export interface PageSettings {
  socketUrl: string;
  /** An address of one of these schemes is fetched from its base, followed by the encoded address. */
  resourceBases: Record<string, string>;
  platform: string;
  versions: Record<string, string>;
  isFocused: boolean;
}
