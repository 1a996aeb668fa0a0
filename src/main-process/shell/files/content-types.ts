import path from 'node:path';
import { getOwn } from '#contracts/base/get-own';

const MIME_BY_EXTENSION: Record<string, string> = {
  '.aac': 'audio/aac',
  '.gif': 'image/gif',
  '.jpeg': 'image/jpeg',
  '.jpg': 'image/jpeg',
  '.json': 'application/json; charset=utf-8',
  '.m4a': 'audio/mp4',
  '.mkv': 'video/x-matroska',
  // Serves QuickTime files as MP4. Media elements refuse the QuickTime type, but can play the files.
  '.mov': 'video/mp4',
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
  '.ogg': 'audio/ogg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.wav': 'audio/wav',
  '.webm': 'video/webm',
  '.webp': 'image/webp',
};

/** Types of the files in the application's pages. Files of the user never get these types. */
const PAGE_MIME_BY_EXTENSION: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};

const UNKNOWN = 'application/octet-stream';
export const extensionOf = (filePath: string) => path.extname(filePath).toLowerCase();

export const contentTypeForPath = (filePath: string): string =>
  getOwn(MIME_BY_EXTENSION, extensionOf(filePath)) ?? UNKNOWN;

export const contentTypeForPageAsset = (filePath: string): string =>
  getOwn(PAGE_MIME_BY_EXTENSION, extensionOf(filePath)) ?? contentTypeForPath(filePath);
