/*
 * Draws the layout as a set of cards and keeps them in step with the draft. drawCards builds a
 * card for every key in the order, hidden ones included, and then calls placeCards, which sets
 * position, width, selection and visibility. Because hidden cards already exist, later moves,
 * hiding and showing need only placeCards. Divider edits repaint just the one bar.
 */
import { html, setHtml } from '../../core/dom';
import { buildDivider, paintDivider } from '../layout/dividers';
import { groups } from '../layout/groups';
import { type Draft, visibleKeys } from './edits';
import { sampleOf } from './samples';

/** The editor's parts as cards, in the places that they will have. */

export const cardLabel = (key: string): string => groups.find((group) => group.key === key)?.label ?? '分隔线';

function buildCard(key: string, { layout }: Draft): HTMLElement {
  const label = cardLabel(key);
  const card = document.createElement('section');
  Object.assign(card, { className: 'ael-preview-card', tabIndex: 0, title: `${label}，点击设置`, ariaLabel: label });
  // This key is how clicks, dragging and repainting find their way from a card back to the layout.
  card.dataset.layoutCard = key;
  setHtml(
    card,
    html`<header><b>${label}</b><small>排序</small><button class="ael-drag-grip" type="button" aria-label="拖动">⠿</button></header>`,
  );
  const group = groups.find((each) => each.key === key);
  const divider = layout.dividers?.[key];
  // A group shows a sample of its contents, and a divider is drawn from its own settings.
  if (group) card.append(sampleOf(group, layout.previewCurrency));
  else if (divider) card.append(buildDivider(divider));
  return card;
}

/** A long name is seen whole. */
function fitName(preview: HTMLElement): void {
  const name = preview.querySelector<HTMLTextAreaElement>('[data-ael-demo-name="name"]');
  if (!name) return;
  // Reset first, because scrollHeight is not less than the present height and the field could
  // otherwise never shrink.
  name.style.height = 'auto';
  name.style.height = `${name.scrollHeight + 2}px`;
}

/** Places, widths and the selected card; the cards themselves stay. */
export function placeCards(preview: HTMLElement, { layout, selected }: Draft): void {
  const visible = visibleKeys(layout);
  for (const card of preview.querySelectorAll<HTMLElement>('.ael-preview-card')) {
    const key = card.dataset.layoutCard ?? '';
    // A key without a stored width spans 6 columns, and anything narrower gets the compact class.
    const width = layout.widths[key] ?? 6;
    // Cards move by CSS order alone. Their sequence in the document stays, so focus and scroll
    // position are not lost by moving elements.
    card.style.order = String(layout.order.indexOf(key));
    card.style.gridColumn = `span ${width}`;
    card.classList.toggle('ael-compact-group', width < 6);
    card.classList.toggle('ael-selected', key === selected);
    card.hidden = !visible.includes(key);
  }
  fitName(preview);
}

export function drawCards(preview: HTMLElement, draft: Draft): void {
  preview.classList.toggle('usd-dual-prices', draft.layout.previewCurrency === 'USD');
  // replaceChildren drops the former cards, so references to them must not be kept across a
  // drawing.
  preview.replaceChildren(...draft.layout.order.map((key) => buildCard(key, draft)));
  placeCards(preview, draft);
}

export function repaintDivider(preview: HTMLElement, { layout, selected }: Draft): void {
  // Changes the existing bar in place, and does nothing when the selected card is not a divider.
  const bar = preview.querySelector<HTMLElement>(`[data-layout-card="${CSS.escape(selected)}"] .ael-divider`);
  const divider = layout.dividers?.[selected];
  if (bar && divider) paintDivider(bar, divider);
}
