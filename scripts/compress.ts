import { readdir, readFile, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants } from 'node:zlib';

const compress = promisify(brotliCompress);
/** Pictures and sounds are as small as they get; the server compresses the pages, which it completes itself. */
const compressible = /\.(css|js|json|wasm|webmanifest)$/;

/** Puts a compressed copy, as small as it gets, beside each program file, for browsers that take it. */
export async function compressProgram(folder: string): Promise<void> {
  const names = (await readdir(folder, { recursive: true })).filter((name) => compressible.test(name));
  for (const name of names) await compressFile(join(folder, name));
}

async function compressFile(path: string): Promise<void> {
  const bytes = await readFile(path);
  const compressed = await compress(bytes, { params: { [constants.BROTLI_PARAM_SIZE_HINT]: bytes.length } });
  // Nobody may get half a file.
  await writeFile(`${path}.part`, compressed);
  await rename(`${path}.part`, `${path}.br`);
}
