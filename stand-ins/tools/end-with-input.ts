/** Whoever started the program has gone when its input ends: nothing else would end it then. */
export function endWithInput(end = () => process.exit(0)): void {
  process.stdin.on('end', end).on('error', end).resume();
}
