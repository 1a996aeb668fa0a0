import type { ClipboardContent } from '../desktop-records';

/** Messages from a page to the stand-in for Electron. */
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

/** Requests that the stand-in for Electron makes in a page by itself, not for the application. */
export type PageQuestion =
  | { kind: 'permission'; name: string; mediaTypes?: ('audio' | 'video')[] }
  | { kind: 'desktop stream'; streamId: number; request: DesktopStreamRequest }
  /** The answer is "#rrggbb", or null if the person cancels. */
  | { kind: 'pick color' }
  | { kind: 'read clipboard' }
  | { kind: 'write clipboard'; text: string };

/** Messages from the stand-in for Electron to a page. */
export type RuntimeMessage =
  | ['answer', callId: number, value: unknown]
  | ['failure', callId: number, message: string]
  | ['push', channel: string, args: unknown[]]
  | ['focus', isFocused: boolean]
  | ['desktop picture', streamId: number, jpeg: ArrayBuffer]
  | ['files', noticeId: number, files: PickedFile[]]
  /** Asks whether the page called `preventDefault` for the last key. */
  | ['key kept?', noticeId: number]
  | ['paste', noticeId: number, content: ClipboardContent];

/** A picture stream of a display or a window. */
export interface DesktopStreamRequest {
  sourceId: string;
  frameRate: number;
  maxWidth?: number;
  maxHeight?: number;
}

/** Path of a file that the person is about to choose or drop. A browser doesn't tell pages any paths. */
export interface PickedFile {
  path: string;
  name: string;
  size: number;
  lastModified: number;
}

/** Settings that a page gets before its first script runs. */
export interface PageSettings {
  socketUrl: string;
  /** For each URL scheme, the HTTP address to fetch its URLs from. The encoded URL is appended. */
  resourceBases: Record<string, string>;
  platform: string;
  versions: Record<string, string>;
  isFocused: boolean;
}
