import type { CurrencyTest } from '../../core/current';
import { readText } from '../../core/storage';
import { holdPage } from '../workbench-state/context';
import { page } from '../workbench-state/page';
import { defaultPrinterKey } from '../workbench-state/stored';

const texts = {
  stopped: '打印已停止：页面已离开，或账号、数据库有变化。商品已保存，请到打印里核对。',
  template: '默认模板已变化，打印已停止。商品已保存，请到打印里补打。',
  printer: '默认打印机已变化，打印已停止。商品已保存，请到打印里补打。',
};

/** Fails once the print isn't wanted any more. */
export type Guard = () => void;

/** For every wait: a print that began for one page, account and save mustn't go on for another. */
export function guardPage(isSaveCurrent: CurrencyTest): Guard {
  const isPageCurrent = holdPage();
  const { leaveCount } = page;
  return () => {
    const isWatched = document.visibilityState === 'visible' && leaveCount === page.leaveCount;
    if (!isSaveCurrent() || !isWatched || !isPageCurrent()) throw new Error(texts.stopped);
  };
}

const defaultTemplate = (): string => JSON.stringify(window.VarnoLabelTemplates?.getDefault() ?? null);
const defaultPrinter = (): string => (page.scope ? readText(defaultPrinterKey(page.scope)) : '');

/** The user may choose another printer or template meanwhile. */
export function guardChoices(isSaveCurrent: CurrencyTest): Guard {
  const guard = guardPage(isSaveCurrent);
  const [template, printer] = [defaultTemplate(), defaultPrinter()];
  return () => {
    guard();
    if (defaultTemplate() !== template) throw new Error(texts.template);
    if (defaultPrinter() !== printer) throw new Error(texts.printer);
  };
}
