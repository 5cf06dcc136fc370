/*
 * Works the inquiry page by clicks, typed text and keys, and checks the active mode, the requests
 * made and the words beside the query. A page is opened before each test; its catalogue holds the
 * prepared answers and notes every request in `asked`, so a count that has not grown shows that
 * nothing was searched. Tests of the desktop open the page again under that host's name.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { page as browser } from 'vitest/browser';
import { inquiryPaths } from '../../../contract/inquiry';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { element } from '../../ui/page-under-test';
import { type OpenInquiry, openInquiry, product, products, search, settled } from '../inquiry-under-test';

let page: OpenInquiry;
const box = () => element<HTMLInputElement>('#globalSearchInput');
/**
 * Returns all pressed buttons, so that a second one left pressed would fail the comparison.
 */
const pressed = () =>
  [...document.querySelectorAll('#androidInquiryActions [aria-pressed="true"]')].map((button) => button.id);

beforeEach(() => {
  page = openInquiry();
});

describe('the way to search', () => {
  it('falls back to barcodes where the host does not offer it', () => {
    // Each round starts from 'keyword', so that arriving at 'barcode' is a real change and not
    // what the round before left behind.
    for (const mode of ['internal', 'supplier-item'] as const) {
      services.setInquirySearchMode('keyword');
      services.setInquirySearchMode(mode);
      expect(services.inquirySearchMode()).toBe('barcode');
      expect(pressed()).toEqual(['globalSearchButton']);
      expect(box().inputMode).toBe('numeric');
    }
  });

  it('is remembered; the desktop begins with barcodes and keeps what was chosen since', () => {
    services.setInquirySearchMode('sales');
    // Written past the setter, so nothing is stored: 'sales' can come back from the remembered
    // choice alone.
    state.inquirySearchMode = 'barcode';
    services.restoreInquirySearchMode();
    expect(services.inquirySearchMode()).toBe('sales');

    openInquiry({ host: 'VarnoWindows/1.0' });
    services.restoreInquirySearchMode();
    expect(services.inquirySearchMode()).toBe('barcode');
    services.setInquirySearchMode('internal');
    element('#openInquiryTableSettings').click();
    expect(services.inquirySearchMode()).toBe('internal');
  });

  it('chosen beside the box searches at once for what stands in it', async () => {
    page.catalogue.answer(inquiryPaths.search, products(2));
    // With an empty box the click just chooses the mode; the same click asks the catalogue once
    // there is text.
    element('#keywordSearchButton').click();
    await settled();
    expect(page.catalogue.asked).toHaveLength(0);
    box().value = 'yerba';
    element('#keywordSearchButton').click();
    await settled();
    expect(page.catalogue.asked[0]?.query.get('mode')).toBe('keyword');
  });

  it('can be chosen on the desktop before anything is typed', () => {
    openInquiry({ host: 'VarnoWindows/1.0' });
    element('.windows-inquiry-mode[data-set-inquiry-search="keyword"]').click();
    expect(services.inquirySearchMode()).toBe('keyword');
    expect(document.activeElement).toBe(element('#windowsInquiryInput'));
  });
});

it('offers the last searches, and a chosen one waits for Enter', async () => {
  page.catalogue.answer(inquiryPaths.search, products(2));
  await search('yerba mate', 'keyword');
  await search('leche');
  // Counted after both searches, so that choosing an entry must leave the number as it is.
  const asked = page.catalogue.asked.length;
  element('#searchHistoryToggle').click();
  const entries = [...document.querySelectorAll<HTMLElement>('#globalSearchHistoryMenu button')];
  expect(entries.map(({ textContent }) => textContent)).toEqual(['leche', 'yerba mate']);
  entries[1]?.click();
  expect(box().value).toBe('yerba mate');
  expect(page.catalogue.asked).toHaveLength(asked);
});

it('opens the row chosen with the arrow keys, but searches once something else is typed', async () => {
  await browser.viewport(1280, 800);
  page.catalogue.answer(inquiryPaths.search, [product('1'), product('2')]);
  await search('leche', 'keyword');
  // The row is selected by hand. The rows shown still answer 'leche', so searching it again opens
  // '2'; they do not answer 'yerba', so that goes to the catalogue and `opened` keeps its single
  // entry.
  state.marketSelectedBarcode = '2';
  await search('leche');
  expect(page.opened).toEqual(['2']);
  await search('yerba');
  expect(page.opened).toEqual(['2']);
  expect(page.catalogue.asked.at(-1)?.query.get('q')).toBe('yerba');
});

it('leaves Enter to an input method that composes', async () => {
  services.setInquirySearchMode('keyword');
  box().value = 'niu';
  // While an input method composes, Enter confirms the letters; 'niu' may still turn into other
  // characters and must not be searched.
  box().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', isComposing: true, cancelable: true }));
  await settled();
  expect(page.catalogue.asked).toHaveLength(0);
});

describe('the count in the box', () => {
  const badge = () => element('.inquiry-match-count');
  // The box holds spaces around the word and the update does not, so the two must be compared
  // trimmed. Each case changes one field, which leaves one possible cause for an empty badge.
  const count = (changes: object) => {
    box().value = ' yerba ';
    window.VarnoInquiryMatchCount?.update({ count: 1234, query: 'yerba', partial: false, ...changes });
    return badge().textContent;
  };

  it.each([
    [{}, '1.234 件'],
    [{ partial: true }, '已显示 1.234 件'],
    [{ query: 'leche' }, ''],
    [{ query: '' }, ''],
    [{ count: -1 }, ''],
    [{ count: 2.5 }, ''],
  ])('says how many products this search found: %j', (changes, text) => {
    expect(count(changes)).toBe(text);
  });

  it('goes with the next letter, and saves the status line the same words', async () => {
    const status = element('#globalSearchStatus');
    count({});
    status.textContent = '找到 1.234 件商品';
    // The line is cleared in reaction to the write, so the test has to wait before it looks. The
    // message about a barcode survives the same wait, as it does not repeat the count.
    await settled();
    expect(status.textContent).toBe('');
    status.textContent = '未查询到条码 77';
    await settled();
    expect(status.textContent).toBe('未查询到条码 77');
    // The event alone empties the badge, though the text in the box is still the one that was
    // counted.
    box().dispatchEvent(new InputEvent('input'));
    expect(badge().textContent).toBe('');
  });
});
