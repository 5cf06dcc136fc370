/*
 * Sends scan events to the page, the search box and a question dialog, and checks which product
 * opens and whether the scan was taken. The editor is a real dialog, but closing it is replaced by
 * a helper that also restores the inquiry, because that is the step that opens a code kept from a
 * scan. Each test can claim typed input through a shared flag.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { page as screen } from 'vitest/browser';
import { inquiryPaths } from '../../../contract/inquiry';
import { services } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { type Asked, type OpenInquiry, openInquiry, product, settled } from '../inquiry-under-test';

let page: OpenInquiry;
let hasTyped: boolean;
const saves = vi.fn(async () => true);

const editor = () => element<HTMLDialogElement>('#posProductEditor');
const box = () => element<HTMLInputElement>('#globalSearchInput');

/** Answers whether somebody took the code. */
async function scan(code: string, target: Element = document.body): Promise<boolean> {
  // Sent to the box, the event doesn't bubble, so the box's own listener has to take it. It must
  // be cancelable, or preventDefault would leave no trace to return.
  const event = new CustomEvent('varno:scan', { bubbles: target !== box(), cancelable: true, detail: code });
  target.dispatchEvent(event);
  await settled();
  return event.defaultPrevented;
}

async function closeEditor(): Promise<void> {
  // The dialog has to be closed first: the code scanned meanwhile is looked up during the restore.
  editor().close();
  services.restoreInquiryAfterProductEditor();
  await settled();
}

beforeEach(() => {
  saves.mockClear();
  hasTyped = false;
  page = openInquiry({
    hasTypedProductInput: () => hasTyped,
    showVarnoConfirm: saves,
    closePosProductEditor: () => void closeEditor(),
  });
  for (const code of ['77', '78']) {
    page.catalogue.answer(inquiryPaths.barcodeResolution + code, ({ path }: Asked) => ({
      found: true,
      product: product(path.slice(-2)),
    }));
  }
});

it.each(['on the page', 'in the search box'])(
  'a code scanned %s opens its product, whatever is looked for',
  async (place) => {
    services.setInquirySearchMode('keyword');
    box().value = 'leche';
    expect(await scan('77', place === 'on the page' ? document.body : box())).toBe(true);
    expect([page.opened, box().value]).toEqual([['77'], '77']);
  },
);

describe('while another product is open', () => {
  beforeEach(() => editor().showModal());

  it('the scanned one takes its place', async () => {
    await scan('77');
    expect([page.opened, saves.mock.calls]).toEqual([['77'], []]);
  });

  it('what was typed there is saved first, or given up', async () => {
    hasTyped = true;
    // Refusing to save leaves the editor open, but 77 stays remembered and opens as soon as the
    // editor is closed.
    saves.mockResolvedValueOnce(false);
    await scan('77');
    expect([editor().open, page.opened]).toEqual([true, []]);
    await closeEditor();
    expect(page.opened).toEqual(['77']);
  });

  it('a question over it takes no code', async () => {
    document.body.insertAdjacentHTML('beforeend', '<dialog id="question"><button>删除</button></dialog>');
    element<HTMLDialogElement>('#question').showModal();
    // The question is the topmost dialog and not the editor, so the scan is left untaken and 77
    // isn't kept for later.
    expect(await scan('77', element('#question button'))).toBe(false);
    expect([editor().open, page.opened]).toEqual([true, []]);
  });
});

it('what is typed on the bare page goes into the search box', async () => {
  await screen.viewport(1280, 800);
  element('.market-table').focus();
  // A dispatched key event types no character, so only the move of the focus can be checked.
  document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key: '7', bubbles: true }));
  expect(document.activeElement).toBe(box());
});
