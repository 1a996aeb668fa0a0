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
 * Sends the launch to the running instance, in a separate process, so that the caller can wait for it. The time limit
 * begins with the connection: starting this process can take longer than the limit on a busy machine, and the launch
 * would then end although no instance runs.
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

/** Returns a short link to the folder, since a socket's path is limited to about a hundred characters. */
function shortPath(folder: string): string {
  return `/proc/${process.pid}/fd/${openSync(folder, 'r')}/${SOCKET_NAME}`;
}

/** Makes a file's path absolute, since the other process has another working folder. */
const absolute = (argument: string) =>
  !argument.startsWith('-') && existsSync(argument) ? path.resolve(argument) : argument;

/** Removes the socket of a killed process, unless another launch has just replaced it. */
function removeLeftSocket(socket: string, leftInode: number): void {
  const aside = `${socket}.${process.pid}`;
  try {
    renameSync(socket, aside);
    if (statSync(aside).ino === leftInode) rmSync(aside);
    else renameSync(aside, socket);
  } catch {
    // Ignores that another launch has removed the socket first. The next try shows who holds it now.
  }
}

/**
 * Tries to become the only instance for this folder. If one is already running, it gets the arguments, and this returns
 * null.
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
    // Binds the socket at once, which the file system lets only one process do.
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
