import { runCommand, runProgram } from '../run-program';

/**
 * Only supports "-wx", which writes an attribute given in hexadecimal. Linux allows user attributes only below "user.".
 */
await runCommand(([option, name, value, filePath, ...others]) => {
  if (option !== '-wx' || !name || !filePath || others.length > 0) throw new Error('usage: xattr -wx NAME HEX FILE');
  if (!/^([0-9a-f]{2})+$/i.test(value ?? '')) throw new Error(`"${value}" is not hexadecimal.`);
  runProgram('setfattr', ['-n', `user.${name}`, '-v', `0x${value}`, '--', filePath]);
});
