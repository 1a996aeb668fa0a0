/** Whoever started the program has gone when its input ends: nothing else would end it then. */
export function endWithInput(): void {
  const end = () => process.exit(0);
  process.stdin.on('end', end).on('error', end).resume();
}
