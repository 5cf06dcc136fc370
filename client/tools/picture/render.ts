/*
 * Takes the table of the calculator that is shown and turns it into JPEG pages. The whole layout
 * is done before the first page is painted, because measuring and painting share one brush. The
 * pages are then painted one after the other on the same canvas.
 */
import { $ } from '../../core/dom';
import { deviceTime } from '../../ui/dates/values';
import type { CalculatorExportImages, CalculatorExportPage, ShownCalculatorSnapshot } from '../services';
import { layOutPages, type PictureContent } from './pages';
import { lettersOf, paintPage } from './paint';

const modeLabels = { add: '加减', multiply: '乘法', box: '整箱', custom: '自定义' } as const;

/** What the calculator on the screen shows. */
export function snapshot(): ShownCalculatorSnapshot {
  // The custom calculator goes first; where it is missing or answers null, the one for boxes is
  // asked.
  const shown =
    window.VarnoCustomCalculator?.getExportSnapshot?.() ?? window.LumatraBoxCalculator?.getExportSnapshot?.();
  if (!shown) throw new Error('没有可以导出的计算表格');
  const chineseTotal = $('#boxCalculatorChineseTotal')?.textContent ?? '';
  return { ...shown, modeLabel: modeLabels[shown.mode], chineseTotal };
}

export async function render(content: PictureContent): Promise<CalculatorExportImages> {
  // Letters measured before their font has loaded would have the widths of another one.
  await document.fonts.ready;
  const canvas = document.createElement('canvas');
  const brush = canvas.getContext('2d');
  if (!brush) throw new Error('这台设备不能生成图片');
  try {
    const time = deviceTime().replace('T', ' ');
    const pages: CalculatorExportPage[] = [];
    // Waiting for each file matters: the next page wipes the canvas that this one is made from.
    for (const page of layOutPages(content, time, lettersOf(brush))) pages.push(await paintPage(brush, page));
    const [first] = pages;
    if (!first) throw new Error('没有可以导出的计算表格');
    return { ...first, pages };
  } finally {
    // A phone keeps a page's pixels long after the last look at them
    canvas.width = 1;
    canvas.height = 1;
  }
}
