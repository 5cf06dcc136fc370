/*
 * Lets the user pick a category in a dialog and starts a label search with its code. Opening
 * empties the choice, shows the dialog and then fills it from the API; applying closes it and
 * hands the code on. `startCategories` ties both to their buttons.
 */
import { $, setOptionalTextContent } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { callLabelPrintApi } from '../workbench-state/api';
import { fillSelect } from '../workbench-state/fields';
import { page } from '../workbench-state/page';
import { runPageTask } from '../workbench-state/tasks';
import { runLabelSearch } from './search';

/** Finds the products of a category. */

const dialog = (): HTMLDialogElement | null => $('#lpCategoryDialog');
const choice = (): HTMLSelectElement | null => $('#lpCategoryChoice');
const say = (text: string): void => setOptionalTextContent('lpCategoryStatus', text);

function fill(categories: readonly { code: string; name: string }[]): void {
  fillSelect(
    choice(),
    categories.map(({ code, name }) => [code, `${name} · ${code}`]),
    '选择分类',
  );
  const apply = $<HTMLButtonElement>('#lpCategoryApply');
  // Also off while categories are being read, since opening fills in an empty list first.
  if (apply) apply.disabled = categories.length === 0;
}

async function openLabelCategoryDialog(): Promise<void> {
  const { generation } = page;
  fill([]);
  say('正在读取分类…');
  dialog()?.showModal();
  try {
    const { categories } = await callLabelPrintApi('categories');
    if (!Array.isArray(categories)) throw new Error('没有读到分类，请重试。');
    fill(categories);
    say(categories.length === 0 ? '商品数据库里还没有分类。' : '');
  } catch (error) {
    // A failure that arrives after the page's generation has changed writes nothing into the
    // dialog.
    if (generation === page.generation) say(`分类读取失败：${errorMessage(error)}`);
    // Thrown on, so that `runPageTask` learns of the failure too.
    throw error;
  }
}

function apply(): void {
  const code = choice()?.value;
  if (!code) {
    say('请先选择分类。');
    return;
  }
  dialog()?.close();
  void runLabelSearch('category', code);
}

export function startCategories(): void {
  $('#lpCategoryOpen')?.addEventListener('click', () => void runPageTask(openLabelCategoryDialog));
  $('#lpCategoryClose')?.addEventListener('click', () => dialog()?.close());
  $('#lpCategoryApply')?.addEventListener('click', apply);
}
