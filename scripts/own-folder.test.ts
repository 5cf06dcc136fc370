/*
 * Runs `folderOfThisStart` on a temporary folder that holds the folder of a running process, the
 * test's parent, beside leftovers.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { folderOfThisStart } from './own-folder.ts';

test('a start takes nothing away from a shop that runs, and clears what others have left', () => {
  const folder = mkdtempSync(join(tmpdir(), 'dist-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // Its number is higher than any process has.
  for (const shop of [process.ppid, 2 ** 30]) mkdirSync(join(folder, String(shop)));
  writeFileSync(join(folder, 'app.html'), '');
  expect(folderOfThisStart(folder)).toBe(join(folder, String(process.pid)));
  // "app.html" gives no number and goes like the ended shop. This start's own folder is missing
  // because the function returns its path without making it.
  expect(readdirSync(folder)).toEqual([String(process.ppid)]);
});
