/*
 * Builds an HTML table from articles and has a headless Chromium print it, so that tests get real
 * PDFs as buffers. A printer owns one browser and one page, whose content each print replaces:
 * prints have to be awaited one after the other, and close must follow the last.
 */
import { chromium } from 'playwright';
import { chromiumArguments, chromiumPath } from '../../../scripts/chromium';

export interface PrintedItem {
  code: string;
  name: string;
  units: number | '';
  price: string;
  former?: string;
}

interface Print {
  heads?: readonly string[];
  css?: string;
  /** So many articles stand side by side. */
  beside?: number;
  /** Beneath the table. */
  end?: string;
}

/** Prints pages as PDFs, as wholesalers do with their price lists. */
export async function openPrinter() {
  const browser = await chromium.launch({ executablePath: chromiumPath(), args: chromiumArguments });
  const page = await browser.newPage();
  const print = async (markup: string, displayHeaderFooter = false): Promise<Buffer> => {
    await page.setContent(markup);
    const footerTemplate = '<i style="font-size: 8px; margin: auto">Página <b class="pageNumber"></b></i>';
    // The margins leave room for the footer. Without a header template of its own Chromium would
    // print the date and the title at the top.
    const edges = { margin: { top: '40px', bottom: '40px' }, headerTemplate: '<i></i>', footerTemplate };
    return page.pdf({ format: 'A4', displayHeaderFooter, ...edges });
  };
  return {
    print,
    printList: (items: readonly PrintedItem[], options?: Print) => print(listMarkup(items, options), true),
    close: () => browser.close(),
  };
}

const usualHeads = ['COD', 'DESCRIPCION', 'UXB', 'PRECIO', 'PRECIO ORIGINAL'];

function listMarkup(items: readonly PrintedItem[], { heads = usualHeads, css = '', beside = 1, end = '' }: Print = {}) {
  const cells = items.map(
    ({ code, name, units, price, former = '' }) =>
      `<td>${code}<td>${name}<td class="n">${units}<td class="n">${price}<td class="n">${former}`,
  );
  // Five articles with beside 2 make Math.ceil(5 / 2) = 3 rows, the last with a single article;
  // the heads are repeated as often as beside says.
  const rows = Array.from({ length: Math.ceil(items.length / beside) }, (_, row) =>
    cells.slice(row * beside, (row + 1) * beside).join(''),
  );
  const head = heads.map((text) => `<th>${text}`).join('');
  return `<style>table { width: 100%; font: 9px Arial } .n { text-align: right } ${css}</style>
    <h1>Lista de precios</h1>
    <div><table><thead><tr>${head.repeat(beside)}<tbody><tr>${rows.join('<tr>')}</table></div>${end}`;
}
