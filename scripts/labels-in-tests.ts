import { createReadStream } from 'node:fs';
import { basename } from 'node:path';
import { tsImport } from 'tsx/esm/api';
import type { Plugin } from 'vitest/config';
import type { LabelLayout } from '../contract/label-layout.ts';
import { printFonts } from '../server/label-print/drawing/font-files.ts';

/** Page tests find the print fonts where the built client has them. */
export const servePrintFonts: Plugin = {
  name: 'print-fonts',
  configureServer(server) {
    server.middlewares.use('/print-fonts', (request, response, next) => {
      const path = printFonts.get(basename(request.url ?? ''));
      if (path) createReadStream(path).pipe(response);
      else next();
    });
  },
};

/** What the server prints, for a page to compare with its own. */
export async function drawLabelOnServer(
  _test: unknown,
  layout: LabelLayout,
  texts: Readonly<Record<string, string>>,
): Promise<string> {
  const drawing = await tsImport('../server/label-print/drawing/drawing-under-test.ts', import.meta.url);
  return drawing.whiteBitsOf(layout, texts);
}
