import { $, html, setHtml } from '../../core/dom';
import { count } from '../../ui/numbers/amounts';
import type { RowProblem } from '../price-table-list/import-rows';

/** More than anybody mends one by one: then the whole column is wrong. */
const mostShown = 100;

/** The rows of the list that can't be imported as they are; each leads to its place in the table. */
export function showProblems(problems: readonly RowProblem[]): void {
  const card = $('#ptiProblems');
  if (!card) return;
  card.hidden = problems.length === 0;
  const more = problems.length - mostShown;
  setHtml(
    card,
    html`<h2>有 ${count(problems.length)} 处要先改好</h2>
    <p class="note">点一行，看它在表格里的位置。在 Excel 里改好并保存后，重新选择文件。</p>
    <ul>${problems
      .slice(0, mostShown)
      .map(
        ({ row, message }) => html`<li><button type="button" data-pti-problem="${row}">${message}</button></li>`,
      )}</ul>
    ${more > 0 && html`<p class="note">还有 ${count(more)} 处没有列出。如果整列都不对，请检查这一列选的内容和数字写法。</p>`}`,
  );
  if (problems.length > 0) card.scrollIntoView({ block: 'nearest' });
}
