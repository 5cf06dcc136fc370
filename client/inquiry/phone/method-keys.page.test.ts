/*
 * Opens the phone inquiry with stored choices of search keys and checks which keys show, which way
 * of searching is active and whether a category narrows the query. Each test hands its choice over
 * through local storage before the keys start. A handheld that removes the camera key is simulated
 * by a global object and an event, on which the keys are laid out anew.
 */
import { afterEach, expect, it } from 'vitest';
import { services } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { methodsKey, openPhoneInquiry } from './phone-under-test';

const shown = () =>
  [...document.querySelectorAll<HTMLElement>('#androidInquiryActions > :not([hidden])')].map(
    ({ dataset }) => `${dataset.position} ${dataset.searchMethod}`,
  );

afterEach(() => {
  delete window.VarnoAndroid;
  // A handheld left behind would hide the scan key in the next test too.
  delete window.VarnoSunmiHandheld;
});

/** A terminal with a scanner of its own. */
function takeOutCamera(): void {
  const isScanner = (method: string): boolean => method === 'scan';
  const handheld = { enabled: () => true, methods: (methods: string[]) => methods.filter((each) => !isScanner(each)) };
  Object.assign(window, { VarnoSunmiHandheld: handheld });
  window.dispatchEvent(new Event('varno-sunmi-handheld-change'));
}

it('the phone shows the keys that its user has chosen, in his order', () => {
  openPhoneInquiry();
  expect(shown()).toEqual(['1 keyword', '2 barcode', '3 scan']);
  openPhoneInquiry(
    {},
    { [methodsKey]: { order: ['sales', 'scan', 'category'], selected: ['category', 'scan', 'sales'] } },
  );
  // The order decides the sequence and the selection only what is visible, so sales comes first
  // though it was selected last.
  expect(shown()).toEqual(['1 sales', '2 scan', '3 category']);
  takeOutCamera();
  // Hidden keys are not counted, so category moves from position 3 to 2.
  expect(shown()).toEqual(['1 sales', '2 category']);
});

it('a way to search without a key is neither brought back nor kept', () => {
  openPhoneInquiry({}, { [methodsKey]: { selected: ['internal', 'category'] } });
  localStorage.setItem('varno-inquiry-search-mode-v1', 'sales');
  services.restoreInquirySearchMode();
  expect(services.inquirySearchMode()).toBe('internal');
  services.setInquirySearchMode('keyword', { focus: false });
  // Here the event matters, not the camera: it makes the page leave the hidden keyword key for
  // internal, since category does not search for text.
  takeOutCamera();
  expect(services.inquirySearchMode()).toBe('internal');
});

it('a category that no key shows narrows nothing, whatever the store has remembered', () => {
  const remembered = { 'varno-inquiry-category-v1:1': { primary: { code: 'B', name: '饮料' }, secondary: null } };
  const category = () => services.applyProductCategoryParams(new URLSearchParams()).get('category');
  openPhoneInquiry({}, remembered);
  expect(category()).toBeNull();
  openPhoneInquiry({}, { ...remembered, [methodsKey]: { selected: ['keyword', 'category'] } });
  // The query carries the category's name, not its code B.
  expect(category()).toBe('饮料');
  expect(element('#productCategoryFilterLabel').textContent).toBe('饮料');
});
