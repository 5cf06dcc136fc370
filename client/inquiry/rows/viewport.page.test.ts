/*
 * Checks in a real browser, with the real styles, that drawing part of a list looks like drawing
 * all of it. The outcome depends on measured heights, so it can't be had without layout. Each test
 * opens the inquiry as a certain host, puts rows straight into `state`, renders, and then compares
 * scroll heights and positions after the frames in which redraws happen.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { page as screen } from 'vitest/browser';
import '../../ui/look/tokens.css';
import '../../ui/look/components.css';
import '../panel.css';
import './table.css';
import '../columns/widths.css';
import './table-phone.css';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { element, nextFrame, pretendHost } from '../../ui/page-under-test';
import { openInquiry, product, products } from '../inquiry-under-test';
import { renderedMarketRows } from './rows';
import { selectMarketRowByStep } from './selection';

// The pretended host, the `VarnoAndroid` object and the scroll position would otherwise carry over
// into the next test.
afterEach(() => {
  pretendHost();
  Reflect.deleteProperty(window, 'VarnoAndroid');
  scrollTo(0, 0);
});

const drawn = (): string[] => renderedMarketRows().map(({ dataset }) => dataset.barcode ?? '');

it('the desktop shell draws the rows in view, in a list as long as all of them', async () => {
  await screen.viewport(1280, 800);
  openInquiry({ host: 'VarnoWindows/1' });
  const rows = products(2000).map((row) => ({
    ...row,
    source_updated_at: undefined,
    barcode: row.barcode.padStart(4, '0'),
  }));
  Object.assign(state, { marketAllRows: rows, marketSearchRows: rows, marketFullReady: true });
  services.renderMarketSearchRows();
  const scroller = element('.market-table-wrap');
  scroller.style.height = '400px';
  await nextFrame();
  const headHeight = element('.market-table thead').offsetHeight;
  // The spacers stand in for the rows not drawn: 2000 rows of 38 pixels make 76,000 below the
  // head.
  expect(scroller.scrollHeight).toBe(headHeight + 2000 * 38);

  scroller.scrollTop = 1000 * 38;
  await nextFrame();
  // The scroll position puts index 1000 at the top and drawing begins ten rows earlier, at index
  // 990. Barcodes count from 1, hence 0991.
  expect(drawn()[0]).toBe('0991');
  expect(drawn().length).toBeLessThan(40);
  expect(scroller.scrollHeight).toBe(headHeight + 2000 * 38);

  // A step back goes to the last product here, far outside the drawn rows. No frame is awaited, so
  // the row must be scrolled to and drawn within the call.
  selectMarketRowByStep(-1);
  expect(state.marketSelectedBarcode).toBe('2000');
  const last = renderedMarketRows().at(-1);
  expect(last?.dataset.barcode).toBe('2000');
  expect(last?.getBoundingClientRect().bottom).toBeLessThanOrEqual(scroller.getBoundingClientRect().bottom);
});

// Below 760 pixels the shell shows labels, whose height depends on the columns. Making all columns
// visible tests that the measured height replaces the initial one.
it('a narrow window of the shell reaches the last product, whichever columns it shows', async () => {
  await screen.viewport(683, 768);
  openInquiry({ host: 'VarnoWindows/1' });
  const preferences = services.readInquiryTablePreferences();
  for (const column of preferences.columns) column.visible = true;
  state.inquiryTablePreferences = preferences;
  const rows = products(2000).map((row) => ({ ...row, source_updated_at: undefined }));
  Object.assign(state, { marketAllRows: rows, marketSearchRows: rows, marketFullReady: true });
  const scroller = element('.market-table-wrap');
  Object.assign(scroller.style, { flex: 'none', height: '400px' });
  services.renderMarketSearchRows();
  await nextFrame();
  const [label] = renderedMarketRows();
  // A total reckoned with too low a label height would fall short here and leave the last products
  // out of reach.
  expect(scroller.scrollHeight).toBeGreaterThan(1999 * (label?.offsetHeight ?? 0));
  scroller.scrollTop = scroller.scrollHeight;
  await nextFrame();
  expect(renderedMarketRows().at(-1)?.getBoundingClientRect().bottom).toBeCloseTo(
    scroller.getBoundingClientRect().bottom,
    0,
  );
});

// An empty list has to count as not scrolled out of. Otherwise an empty drawn range of [0, 0]
// would be left at once, since 0 >= 0, and each frame would order the next.
it('an empty list of the shell is drawn once, not with every frame', async () => {
  openInquiry({ host: 'VarnoWindows/1' });
  services.renderMarketSearchRows();
  await nextFrame();
  await nextFrame();
  expect(state.marketVirtualFrame).toBe(0);
});

it('the phone keeps the card under the thumb where it is, however high the cards above turn out', async () => {
  await screen.viewport(390, 844);
  Object.assign(window, { VarnoAndroid: { searchProductBackupProductsPage: () => '' } });
  openInquiry({ host: 'VarnoAndroid/1', androidCatalogAvailable: () => true, androidCatalogScope: () => 'scope' });
  const body = element('#marketSearchBody');
  // Long names make some cards higher than others.
  const name = (index: number): string => (index % 3 ? 'Pan' : 'Galletitas surtidas '.repeat(4));
  const rows = products(500).map((row) =>
    product(row.barcode.padStart(3, '0'), { source_updated_at: undefined, name: name(Number(row.barcode)) }),
  );
  Object.assign(state, { androidCatalogRows: rows, marketSearchRows: rows });
  services.renderMarketSearchRows();
  await vi.waitFor(() => expect(drawn().length).toBeLessThan(60));

  // Jumps past cards that were never measured, so the offsets up to here rest largely on
  // estimates.
  scrollTo(0, body.getBoundingClientRect().top + scrollY + 20_000);
  await nextFrame();
  await nextFrame();
  const [first] = renderedMarketRows().filter((row) => row.getBoundingClientRect().bottom > 0);
  const top = first?.getBoundingClientRect().top;
  services.renderMarketSearchRows();
  await nextFrame();
  expect(first?.getBoundingClientRect().top).toBeCloseTo(top ?? Number.NaN, 0);

  // The catalogue was read anew, and has a new product at its beginning.
  const read = [product('000'), ...rows.map((row) => ({ ...row }))];
  // A new array discards the measured layout. The card is found again by its barcode, one place
  // further down because of the added product.
  Object.assign(state, { androidCatalogRows: read, marketSearchRows: read });
  services.renderMarketSearchRows();
  await nextFrame();
  const again = element(`#marketSearchBody [data-barcode="${first?.dataset.barcode}"]`);
  expect(again.getBoundingClientRect().top).toBeCloseTo(top ?? Number.NaN, 0);

  // Heights near the end are still being measured, so the last card may take more than one frame
  // to appear.
  scrollTo(0, document.documentElement.scrollHeight);
  await vi.waitFor(() => expect(drawn().at(-1)).toBe('500'));
});
