/*
 * Puts the phone's instructions into the inquiry's help and makes the title a button for it. A
 * click only sets `open` on the `details`; the `toggle` event that follows lets a listener show
 * the help in another form. Without the title or the help in the page nothing is changed.
 */
import { $, html, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';

/** On the phone the inquiry's title opens its help, which tells how the phone does things. */

const instructions = [
  ['link', '先确认商品数据库', '在“设置”的“商品数据库”里选择数据库，看看是否已连接，有没有查看和修改的权限。'],
  ['search', '按条码或名称查', '在搜索框下面选“条码”或“关键词”，输入后按回车；几个词之间用空格分开。'],
  ['scan', '手机扫码查询', '点“扫码”，允许使用相机，把条码放进白框里。识别后会自动查询，不用再按别的键。'],
  ['settings', '界面设置', '选择要显示的搜索方式和商品内容，长按名称可以调整顺序。'],
  ['pen', '查看和修改商品', '点一下商品就能打开。有修改权限的话，改好后点保存。'],
  [
    'tools',
    '批量改价',
    '先查询或扫码，勾选商品，再打开完整的修改页。没改的内容保持原样，统一的零售价要自己输入；先预览，再保存，每次最多 50 件。',
  ],
] as const;

const noteText = '没有连接商品数据库时，看到的是手机备份里的价格。';

export function startTitleHelp(): void {
  const title = $('#priceSearch .inquiry-heading-title');
  const help = $<HTMLDetailsElement>('#priceSearch .inquiry-help');
  if (!title || !help) return;
  const items = instructions.map(
    ([sign, name, text]) =>
      html`<li><span class="pos-price-help-icon" aria-hidden="true">${rawHtml(icon(sign))}</span><b>${name}</b><small>${text}</small></li>`,
  );
  setHtml(help.querySelector('.inquiry-help-list'), html`${items}`);
  help.querySelector('.pos-price-help-note')?.replaceChildren(noteText);

  title.role = 'button';
  title.tabIndex = 0;
  title.ariaLabel = '点击询价查看使用说明';
  title.ariaExpanded = 'false';
  title.classList.add('opens-inquiry-help');
  title.addEventListener('click', () => {
    help.open = true;
  });
  title.addEventListener('keydown', (event) => {
    // An element with the role of a button gets no key handling from the browser. Enter and Space
    // therefore go the way of a click, and `preventDefault` keeps Space from scrolling the page.
    if (event.key !== 'Enter' && event.key !== ' ') return;
    event.preventDefault();
    title.click();
  });
}
