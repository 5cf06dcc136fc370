/*
 * Notes the account, the default printer and the template at the start of a print, and returns a
 * check that throws a text for the user as soon as one of them differs.
 */
import { readText } from '../../core/storage';
import { templateStamp } from '../jobs-preview/template-stamp';
import { holdPage } from '../workbench-state/context';
import { page } from '../workbench-state/page';
import { defaultPrinterKey } from '../workbench-state/stored';

const texts = {
  left: '已离开打印页面，打印已停止；商品保留待打印。',
  changed: '账号或商品数据库已变化，打印已停止。',
  printer: '默认打印机刚刚换了，打印已停止。请核对后再打印。',
  template: '默认模板刚刚换了，打印已停止。请核对后再打印。',
};

const defaultPrinter = (): string => (page.scope ? readText(defaultPrinterKey(page.scope)) : '');

/** Fails once the user has gone, or would get other labels than those he asked for. Nothing is sent then. */
export function holdDefaults(): () => void {
  const isCurrent = holdPage();
  // A copy, so that leaving and coming back between two checks still shows.
  const { leaveCount } = page;
  const [printer, template] = [defaultPrinter(), templateStamp()];
  return () => {
    // Goes first, as another account can bring another printer key and would pass for a changed
    // printer.
    if (!isCurrent()) throw new Error(texts.changed);
    if (document.visibilityState === 'hidden' || leaveCount !== page.leaveCount) throw new Error(texts.left);
    if (defaultPrinter() !== printer) throw new Error(texts.printer);
    if (templateStamp() !== template) throw new Error(texts.template);
  };
}
