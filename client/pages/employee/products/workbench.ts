/*
 * Looks up products by barcode or name and shows the answer on the card or in the list of results.
 * Typed codes, camera and scanner all end in a submit of the lookup form, while a click on a
 * result asks directly; either way `runStaffForm` lets one question through at a time.
 * `staff.busy` is the lock. A code that arrives meanwhile waits in `waitingCode` and is submitted
 * when the question is done.
 */
import { type StaffProduct, staffPaths } from '../../../../contract/staff-page';
import { $, html, setHtml } from '../../../core/dom';
import { isAndroidApp } from '../../../core/host/mode';
import { money } from '../../../ui/numbers/amounts';
import { setWorking } from '../../../ui/working-button';
import { clearMessages, reportStaffError, runReported } from '../message';
import { holdPerson, requireSamePerson, staff, staffRequest } from '../session';
import { showStaffView, staffModuleKey } from '../views';
import { scanWithCamera } from './camera';
import { markOutdated, showStaffProduct } from './card';

const lookupForm = (): HTMLFormElement | null => $<HTMLFormElement>('#staffLookup');
const barcodeField = (): HTMLInputElement | null => $<HTMLInputElement>('#staffLookup [name="barcode"]');
const searchForm = (): HTMLFormElement | null => $<HTMLFormElement>('#staffSearch');
const queryField = (): HTMLInputElement | null => $<HTMLInputElement>('#staffSearch [name="query"]');

/** Read while an earlier code was still being looked up: the last one counts. */
let waitingCode = '';

/** One question at a time. */
async function runStaffForm(button: HTMLButtonElement | null, action: () => Promise<void>): Promise<void> {
  // A second submit while one is running is dropped, not queued; scanned codes are kept by
  // `takeCode` instead.
  if (staff.busy || staff.token === null) return;
  const isSamePerson = holdPerson();
  staff.busy = true;
  setWorking(button, true);
  clearMessages();
  try {
    await action();
  } catch (error) {
    reportStaffError(error, isSamePerson);
  }
  setWorking(button, false);
  // Once the person has changed, `busy` is no longer this question's to clear.
  if (!isSamePerson()) return;
  // Has to come before `takeCode`, which would otherwise put the code back to wait. With 7791
  // under way, 7792 and then 7793 scanned, 7793 alone is asked next.
  staff.busy = false;
  const code = waitingCode;
  waitingCode = '';
  if (code) takeCode(code);
}

async function lookUpStaffProduct(barcode: string): Promise<void> {
  const checkPerson = requireSamePerson();
  // Marked before the question goes out: if it fails, the old price stays visible but outdated.
  // `showStaffProduct` takes the mark away.
  markOutdated(true);
  const product = await staffRequest<StaffProduct>(staffPaths.lookup, { barcode: barcode.trim() });
  checkPerson();
  showStaffProduct(product);
  $('#staffProduct')?.scrollIntoView({ block: 'nearest' });
}

const result = ({ name, barcode, retail_price }: StaffProduct) =>
  html`<li><button class="label" type="button" data-barcode="${barcode}">
    <span class="what"><b class="two-lines">${name}</b><small>${barcode}</small></span>
    <span class="cost"><b>${money(retail_price)}</b></span>
  </button></li>`;

async function searchByName(query: string): Promise<void> {
  const checkPerson = requireSamePerson();
  const { items } = await staffRequest<{ items: StaffProduct[] }>(staffPaths.search, { query: query.trim() });
  // The person may have changed during the request; her results must not appear on somebody else's
  // page.
  checkPerson();
  setHtml(
    $('#staffFound'),
    items.length > 0 ? html`${items.map(result)}` : html`<li class="note">没有找到名称相近的商品。</li>`,
  );
  // On a phone they lie below the edge of the screen.
  $('#staffFound')?.scrollIntoView({ block: 'nearest' });
}

/** The next code takes the place of this one; on a phone the keyboard makes room for the price. */
function leaveField(field: HTMLInputElement | null): void {
  if (isAndroidApp()) field?.blur();
  else field?.select();
}

/** From the camera or a scanner. */
function takeCode(code: string): void {
  const field = barcodeField();
  if (!field) return;
  field.value = code;
  // The field already shows the new code, though the answer to the earlier one is still to come.
  // `requestSubmit` raises the submit event, so a scan takes the same path as a typed code.
  if (staff.busy) waitingCode = code;
  else lookupForm()?.requestSubmit();
}

/** Whatever is shown, but for the page that prints: there codes belong to its list. */
function takeScan(event: CustomEvent<string>): void {
  const isOpen = staff.token !== null && $('#staffWorkbench')?.hidden === false;
  if (event.defaultPrevented || !isOpen || $('#labels')?.hidden === false) return;
  // Also marks the scan as taken: the same event may bubble from a field to the document, where
  // `takeScan` listens too.
  event.preventDefault();
  showStaffView('products', staffModuleKey('products'));
  // A scan aimed at the search field empties that form, so that the code stands in the barcode
  // field alone.
  if (event.target === queryField()) searchForm()?.reset();
  takeCode(event.detail);
}

const submitKey = (form: HTMLFormElement | null) => form?.querySelector<HTMLButtonElement>('[type="submit"]') ?? null;

export function followProducts(): void {
  lookupForm()?.addEventListener('submit', (event) => {
    event.preventDefault();
    const field = barcodeField();
    leaveField(field);
    void runStaffForm(submitKey(lookupForm()), () => lookUpStaffProduct(field?.value ?? ''));
  });
  searchForm()?.addEventListener('submit', (event) => {
    event.preventDefault();
    const field = queryField();
    leaveField(field);
    void runStaffForm(submitKey(searchForm()), () => searchByName(field?.value ?? ''));
  });
  $('#staffFound')?.addEventListener('click', ({ target }) => {
    // The click may land on the name or the price inside the button.
    const button = target instanceof Element ? target.closest('button') : null;
    if (button) void runStaffForm(button, () => lookUpStaffProduct(button.dataset.barcode ?? ''));
  });
  $('#staffScan')?.addEventListener('click', () => void runReported(() => scanWithCamera(takeCode)));
  $('#staffCloseCamera')?.addEventListener('click', () => window.VarnoEmployeeScanner?.stop());
  document.addEventListener('varno:scan', takeScan);
  // What is typed into a text field doesn't leave it.
  for (const field of [barcodeField(), queryField()]) field?.addEventListener('varno:scan', takeScan);
}
