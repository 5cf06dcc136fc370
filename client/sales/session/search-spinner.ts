import { $ } from '../../core/dom';

/** The ring in the details' search field, made when it is first needed. */
export function detailsSearchSpinner(): HTMLElement | null {
  const host = $('#salesDetailsProductSearch')?.parentElement;
  if (!host) return null;
  const existing = $('#salesDetailsInputSpinner');
  if (existing) return existing;
  const spinner = document.createElement('span');
  spinner.id = 'salesDetailsInputSpinner';
  spinner.className = 'busy-ring';
  spinner.hidden = true;
  spinner.role = 'status';
  spinner.ariaLabel = '正在查询';
  host.append(spinner);
  return spinner;
}
