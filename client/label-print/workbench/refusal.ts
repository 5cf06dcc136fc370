import { $, setHtml } from '../../core/dom';
import { blank } from '../../ui/look/blank';

const refusal = blank('blank', '这个账号不能打印价签', '需要打印时，请店主在团队的权限里打开。');

/** In place of the whole page for those who may not print. */
export function showRefusal(isRefused: boolean): void {
  const place = $('#lpRefused');
  if (isRefused) setHtml(place, refusal);
  if (place) place.hidden = !isRefused;
  $('#labelPrint')?.classList.toggle('refused', isRefused);
}
