import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, openSync, renameSync, rmSync, statSync } from 'node:fs';
import net from 'node:net';
import path from 'node:path';

const SOCKET_NAME = 'SingletonSocket';
const ANSWER_LIMIT_MS = 5000;

export interface SecondLaunch {
  argv: string[];
  workingDirectory: string;
  additionalData: unknown;
}

/**
 * Hands the launch to the holder of the socket, in a process of its own, so that the caller can wait for it. The limit
 * begins once the holder is reached: on a crowded machine this process alone may take longer to start, and a launch
 * that gave up by then would end although nothing else runs.
 */
const HAND_OVER = `
  const socket = require('node:net').connect(process.argv[1], () => {
    socket.end(process.argv[2]);
    setTimeout(() => process.exit(), ${ANSWER_LIMIT_MS});
  });
  socket.on('error', (error) => {
    if (!['ECONNREFUSED', 'ENOENT', 'ECONNRESET', 'EPIPE'].includes(error.code)) throw error;
    process.exit(3);
  });
  socket.on('close', () => process.exit());
  socket.resume();`;
const NOBODY_LISTENS = 3;

/** A socket's path has room for about a hundred characters only; this one is short, however deep the folder lies. */
function shortPath(folder: string): string {
  return `/proc/${process.pid}/fd/${openSync(folder, 'r')}/${SOCKET_NAME}`;
}

/** Relative paths mean something in this process alone. */
const absolute = (argument: string) =>
  !argument.startsWith('-') && existsSync(argument) ? path.resolve(argument) : argument;

/** Removes the socket of a process that was killed, unless another launch has just put a new one there. */
function removeLeftSocket(socket: string, leftInode: number): void {
  const aside = `${socket}.${process.pid}`;
  try {
    renameSync(socket, aside);
    if (statSync(aside).ino === leftInode) rmSync(aside);
    else renameSync(aside, socket);
  } catch {
    // Somebody else was quicker; the next try shows who holds it now.
  }
}

/**
 * Tries to become the one instance that works with this folder. The loser's arguments reach the winner's
 * `onSecondLaunch` before this returns null.
 */
export function holdSingleInstance(
  folder: string,
  additionalData: unknown,
  onSecondLaunch: (launch: SecondLaunch) => void,
): net.Server | null {
  mkdirSync(folder, { recursive: true });
  const address = shortPath(folder);
  const socketFile = path.join(folder, SOCKET_NAME);
  for (;;) {
    const server = net.createServer({ allowHalfOpen: true }, (socket) => {
      const chunks: Buffer[] = [];
      socket.on('data', (chunk) => chunks.push(chunk));
      socket.on('error', () => socket.destroy());
      socket.on('end', () => {
        onSecondLaunch(JSON.parse(Buffer.concat(chunks).toString()) as SecondLaunch);
        socket.end();
      });
    });
    server.on('error', () => {});
    // Binding happens before `listen` returns: the file system lets one process do it.
    server.listen(address);
    if (server.listening) {
      process.on('exit', () => rmSync(socketFile, { force: true }));
      return server.unref();
    }

    const inode = existsSync(socketFile) ? statSync(socketFile).ino : 0;
    const launch: SecondLaunch = {
      argv: process.argv.map(absolute),
      workingDirectory: process.cwd(),
      additionalData,
    };
    const { status, error, stderr } = spawnSync(process.execPath, ['-e', HAND_OVER, address, JSON.stringify(launch)]);
    if (status === 0) return null;
    if (status !== NOBODY_LISTENS) throw error ?? new Error(`This launch could not be handed over. ${stderr}`);
    removeLeftSocket(socketFile, inode);
  }
}
