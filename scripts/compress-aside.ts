import { constants, setPriority } from 'node:os';
import { compressProgram } from './compress.ts';

// Whoever signs in meanwhile comes first, also on a computer with a single core.
setPriority(constants.priority.PRIORITY_LOW);

const [folder] = process.argv.slice(2);
if (folder) await compressProgram(folder);
