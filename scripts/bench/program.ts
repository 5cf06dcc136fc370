import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { buildClient } from '../build.ts';
import type { Figure } from './figures.ts';

/** How long the whole client takes to build, and what a browser has to fetch to show the main page. */
export async function measureProgram(): Promise<Figure[]> {
  const outDir = mkdtempSync(join(tmpdir(), 'bench-client-'));
  try {
    const started = performance.now();
    await buildClient({ outDir });
    const buildTime = performance.now() - started;
    const compressed = (name: string): number => gzipSync(readFileSync(join(outDir, name))).length / 1024;
    return [
      { name: 'client build', value: buildTime, unit: 'ms', aim: 'about 1000' },
      {
        name: "main page's script and style, compressed",
        value: compressed('app.js') + compressed('app.css'),
        unit: 'KB',
      },
    ];
  } finally {
    rmSync(outDir, { recursive: true, force: true });
  }
}
