/** Exits when standard input closes, since the process that started this program has then ended. */
export function endWithInput(): void {
  const end = () => process.exit(0);
  process.stdin.on('end', end).on('error', end).resume();
}
