import { expect, type Page } from '@playwright/test';
import type {} from '../client/core/bridge/app-bridge';
import { checkDigit } from '../client/core/values/ean13';
import type {} from '../client/label-print/services';
import type { LabelLayout, LabelObject, LabelTemplate } from '../contract/label-layout';
import type { LabelPrintScope } from '../contract/label-print';
import type {} from '../hosts/scanner';
import { codesOn } from '../server/label-print/drawing/codes-under-test';

/** Labels that a test can read: the product and its price stand there as bars. */

const size = { width_mm: 58, height_mm: 32 };
const bars = { type: 'barcode', x_mm: 6, width_mm: 46, height_mm: 14, text_position: 'none' } as const;
const objects: LabelObject[] = [
  { ...bars, id: 'code', y_mm: 1 },
  { ...bars, id: 'price', y_mm: 17, field: 'retail_price', encoding: 'CODE128' },
];
const layout: LabelLayout = {
  schema: 1,
  paper: { ...size, margin_mm: 0, orientation: 'portrait' },
  label: size,
  grid: { rows: 1, columns: 1 },
  objects,
};
const template: LabelTemplate = {
  ...{ id: 'bars', name: '条码', width: 58, height: 32, margin: 0, nameFont: 9, priceFont: 20, specFont: 7 },
  design_layout: layout,
};

/** Whoever is signed in prints with it from now on. */
export async function printBars(page: Page): Promise<void> {
  await page.waitForFunction(() => window.VarnoImmediateProductPrint && window.labelAccountContext?.().resource_id);
  await page.evaluate(async (chosen) => {
    const id = String(window.labelAccountContext?.().resource_id);
    const headers = { 'x-lumatra-database-resource': id };
    const scope = await window.LumatraAppBridge?.api<LabelPrintScope>('/api/label-print/scope', { headers });
    const owner = [scope?.author_kind, scope?.actor_key, scope?.resource_id];
    const record = { version: 2, default_id: chosen.id, templates: [chosen] };
    localStorage.setItem(`varno-label-templates-v2:${JSON.stringify(owner)}`, JSON.stringify(record));
  }, template);
}

/** By the handheld's own scanner. Its printer's key then waits for nothing any more. */
export async function scanForLabel(page: Page, barcode: string): Promise<void> {
  await page.evaluate((code) => window.standIn?.scan(code), barcode);
  await expect(page.locator('#posEditorBarcode')).toHaveText(barcode);
  await expect
    .poll(() => page.evaluate((code) => window.VarnoImmediateProductPrint?.mode(code), barcode))
    .toBe('local');
}

/** Of twelve digits: a barcode that can be printed. */
export const withCheckDigit = (digits: string): string => digits + checkDigit(digits);

export interface ReadLabel {
  barcode: string;
  price: number;
}

/** What has come out whole of the phone's printers since the page was opened. */
export async function labelsOnPaper(page: Page): Promise<ReadLabel[]> {
  const pictures = await page.evaluate(() => {
    const labels = window.standIn?.labels ?? [];
    return labels.filter(({ isCutOff }) => !isCutOff).map(({ picture }) => picture);
  });
  return Promise.all(
    pictures.map(async (picture) => {
      const codes = await codesOn(Buffer.from(picture, 'base64'));
      const textOf = (isProduct: boolean) => codes.find(({ format }) => (format === 'EAN13') === isProduct)?.text ?? '';
      return { barcode: textOf(true), price: Number(textOf(false)) };
    }),
  );
}
