/*
 * Writes the time of a product's last change into the editor and marks the line when that was over
 * six months ago. Other modules call the renderer through the services, once startUpdatedAt has
 * provided it.
 */
import { $ } from '../../core/dom';
import { provide } from '../../core/services';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import { isProductUpdateOlderThanSixMonths } from './updated-at-age';

/** When the product was last changed: an old price may be wrong by now. */
function renderPosEditorUpdatedAt(updatedAt: string | null | undefined): void {
  const line = $('#posEditorUpdatedAt');
  if (!line) return;
  const text = `更新时间 ${updatedAt ? displayInquiryUpdateDate(updatedAt) : '—'}`;
  // Measured against the present moment. Without a time it is false, so the dash carries no mark
  // and an earlier product's mark is taken off.
  const isStale = isProductUpdateOlderThanSixMonths(updatedAt);
  line.textContent = text;
  line.classList.toggle('stale', isStale);
  line.title = isStale ? '这个商品超过六个月没有更新，请核对价格' : '';
  line.setAttribute('aria-label', isStale ? `${text}，超过六个月没有更新` : text);
}

export function startUpdatedAt(): void {
  provide({ renderPosEditorUpdatedAt });
}
