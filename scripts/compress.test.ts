/*
 * Compresses a throwaway folder that holds a script, a style in a subfolder and a picture, then
 * checks which copies appear and that the script's copy unpacks to the same text.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { brotliDecompressSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { compressProgram } from './compress.ts';

test('each script and style gets a compressed copy of the same content, a picture none', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'compressed-'));
  try {
    mkdirSync(join(folder, 'hosts'));
    const text = '“价格”'.repeat(1000);
    for (const name of ['app.js', 'hosts/app.css', 'cow.png']) writeFileSync(join(folder, name), text);
    await compressProgram(folder);
    // Drops the four entries made above, so that a .part file left behind would show up as well.
    const copies = readdirSync(folder, { recursive: true }).filter((name) => !/(css|js|png|hosts)$/.test(String(name)));
    expect(copies.sort()).toEqual(['app.js.br', join('hosts', 'app.css.br')]);
    expect(brotliDecompressSync(readFileSync(join(folder, 'app.js.br'))).toString()).toBe(text);
  } finally {
    rmSync(folder, { recursive: true });
  }
});
