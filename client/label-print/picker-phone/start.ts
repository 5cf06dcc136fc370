import { $ } from '../../core/dom';
import { setLabelSearchMode } from '../picker/search';
import { applyPhoneSearchMethods, arrangeSearchKeys } from './method-keys';
import { addPhoneListSettings } from './method-settings';

function followFilterKey(): void {
  const key = $('#lpFilterToggle');
  key?.addEventListener('click', () => {
    const isOpen = $('.lp-filters')?.classList.toggle('open') === true;
    key.ariaExpanded = String(isOpen);
  });
}

/** How the phone finds products: by what is typed, by its camera and by its scanner. */
export function startPhonePicker(): void {
  arrangeSearchKeys();
  setLabelSearchMode('keyword');
  applyPhoneSearchMethods();
  followFilterKey();
  addPhoneListSettings();
  window.addEventListener('varno-sunmi-handheld-change', () => applyPhoneSearchMethods());
}
