/*
 * Rearranges the settings dialog of the product table into two folding sections, one for the ways
 * to search and one for what the dialog held before. The existing elements are moved, not copied,
 * so their values and listeners stay with them. It is meant to run once for a dialog, as another
 * run would wrap the finished sections again. A dialog without the scrolling part is left
 * untouched and answered with false.
 */
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { currentTablePreferences } from '../columns/preferences-store';

/** On the phone the settings of the product table also say how to search: each has a section of its own. */

/** The tools stand in the section's heading, but don't fold it. */
function foldingSection(
  name: string,
  hint: string,
  tools: readonly (Element | null)[],
  contents: readonly Element[],
): HTMLElement {
  const section = document.createElement('section');
  section.className = 'android-inquiry-settings-section';
  setHtml(
    section,
    html`<div class="android-section-tools"></div>
      <details open>
        <summary><span class="android-reset-section-name">${name}</span></summary>
        <p class="android-search-sort-hint">${hint}</p>
      </details>`,
  );
  // A missing tool has to be left out, since `append` would write null as the text "null".
  section.firstElementChild?.append(...tools.filter((tool) => tool !== null));
  section.querySelector('details')?.append(...contents);
  return section;
}

function make(tag: string, className: string, content: Markup | string = ''): HTMLElement {
  const element = document.createElement(tag);
  element.className = className;
  setHtml(element, html`${content}`);
  return element;
}

function methodsSection(): HTMLElement {
  const reset = make('button', 'key dense secondary', '恢复默认');
  // Without the type 'button' a button inside a form would submit it, and resetting would save at
  // once.
  Object.assign(reset, { type: 'button', id: 'androidSearchMethodsReset', ariaLabel: '恢复默认搜索方式' });
  const list = make('div', 'android-search-methods');
  // The rows are drawn later by the code that finds the list under this id.
  list.id = 'androidSearchMethodList';
  return foldingSection('搜索方式', '勾选显示，长按名称拖动排序', [reset], [list]);
}

function productsSection(contents: readonly Element[]): HTMLElement {
  // Other tables have such a field too.
  const [headerSize = null] = contents.filter((element) => element.matches('.inquiry-header-size'));
  // Read once, while the section is built, so the box starts with the preference of that moment.
  const isShown = currentTablePreferences().showPreviewDecimals && rawHtml(' checked');
  const cents = make(
    'label',
    'tick',
    html`<input type="checkbox" name="show_preview_decimals"${isShown}><i>${rawHtml(icon('check'))}</i><span>价格显示到分</span>`,
  );
  // This button is already in the page and moves into the heading of the section; where it doesn't
  // exist, the section simply has one tool less.
  const reset = $('#resetInquiryTableSettings');
  reset?.setAttribute('aria-label', '恢复默认商品显示');
  reset?.classList.add('dense');
  return foldingSection(
    '商品显示',
    '勾选字段即可显示，按住右侧拖动手柄可调整顺序。同一行勾选一项时占满整行，勾选两项时并排显示。',
    [headerSize, reset],
    [cents, ...contents.filter((element) => element !== headerSize)],
  );
}

/** Answers whether the dialog has them now. */
export function addPhoneSections(dialog: HTMLDialogElement): boolean {
  const scroller = dialog.querySelector('.inquiry-settings-scroll');
  if (!scroller) return false;
  // `children` is live, so it is copied into an array first. The copy is made before anything is
  // appended and therefore holds only the former contents, not the new sections.
  scroller.append(methodsSection(), productsSection([...scroller.children]));
  dialog.classList.add('android-inquiry-unified-settings');
  const title = dialog.querySelector('h2');
  if (title) title.textContent = '界面设置';
  dialog.querySelector('.dialog-head .note')?.remove();
  return true;
}
