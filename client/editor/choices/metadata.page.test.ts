/*
 * Checks how categories and units are cached and how the editor's fields are filled from them.
 * Each test starts with empty session storage, a newly opened scripted page and queued server
 * answers, and counts the requests that reach the metadata path. The first group drives loading,
 * expiry, scope changes and invalidation through the services; the second fills a small form and
 * reads back its values.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { editorPaths } from '../../../contract/editor';
import { json, openScriptedPage, type ScriptedServer } from '../../core/requests-under-test';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { element } from '../../ui/page-under-test';
import type { EditorMetadata } from '../services';
import { fillPosProductSelects, fillPosSubcategories, formMetadata } from './fill-selects';
import { startProductMetadata } from './metadata';

/**
 * B1 belongs to a category that is missing from the list, which gives the tests a subcategory that
 * must not be chosen under A.
 */
const metadata: EditorMetadata = {
  categories: [{ id: 1, code: 'A', name: '粮油', tax_rate: 21, default_profit_percent: null }],
  subcategories: [
    { id: 2, code: 'A1', name: '大米', category_code: 'A' },
    { id: 3, code: 'B1', name: '可乐', category_code: 'B' },
  ],
  units: [{ id: 4, code: '7', name: '公斤' }],
  category_snapshot: 'f'.repeat(64),
};

let server: ScriptedServer;
const reads = () => server.to(editorPaths.metadata).length;

beforeEach(() => {
  // Just the date is faked: promises and the real timers behind vi.waitFor go on running.
  vi.useFakeTimers({ toFake: ['Date'] });
  sessionStorage.clear();
  server = openScriptedPage();
  startProductMetadata();
  server.answer(editorPaths.metadata, ...Array.from({ length: 5 }, () => json(metadata)));
});
afterEach(() => vi.useRealTimers());

describe('categories and units', () => {
  it('are read once for everybody who asks at the same time', async () => {
    // The second call starts before the first has its answer, so it joins the read under way and
    // both get the same object.
    const [one, other] = await Promise.all([services.loadPosProductMetadata(), services.loadPosProductMetadata()]);
    expect(one).toBe(other);
    expect(reads()).toBe(1);
  });

  it('are used for five minutes, also after the page was loaded anew', async () => {
    await services.loadPosProductMetadata();
    // Clearing the copy in memory forces the next lookup to go to session storage, as after a
    // reload.
    state.posProductMetadata = null;
    // At an age of 299,999 ms the copy still counts; one more millisecond makes 300,000, which is
    // the limit and no longer fresh. The lookup in between must not renew the age.
    vi.advanceTimersByTime(299_999);
    expect(services.cachedPosProductMetadata()).toEqual(metadata);
    vi.advanceTimersByTime(1);
    expect(services.cachedPosProductMetadata()).toBeNull();
  });

  it('of another database are neither used nor forgotten', async () => {
    await services.loadPosProductMetadata();
    const { databaseAccessSession } = state;
    // The session's resource id goes before the connection's, so it has to be gone before resource
    // 8 can take effect.
    state.databaseAccessSession = null;
    state.databaseConnection = { mode: 'remote', label: '', reason: '', resource_id: '8' };
    expect(services.cachedPosProductMetadata()).toBeNull();
    Object.assign(state, { databaseAccessSession });
    expect(services.cachedPosProductMetadata()).toEqual(metadata);
  });

  it('are read again after a change, and an answer from before it is dropped', async () => {
    let answer = (_: Response): void => {};
    const slow = new Promise<Response>((resolve) => {
      answer = resolve;
    });
    server.answer(editorPaths.metadata, () => slow, json(metadata));
    const read = services.loadPosProductMetadata();
    // The event must come while the request is out: the read has then noted the old generation,
    // and its answer finds a newer one and is refused.
    await vi.waitFor(() => expect(reads()).toBe(1));
    window.dispatchEvent(new Event('varno:units-changed'));
    answer(json(metadata));
    await expect(read).rejects.toThrow('切换');
    expect(state.posProductMetadata).toBeNull();
    // The refused read must not be joined or reused, hence a second request.
    await services.loadPosProductMetadata();
    expect(reads()).toBe(2);
  });

  it('serve on when the way to the database changed while they were read', async () => {
    // The connection changes before the answer arrives. The result is found afterwards because it
    // is stored under the key computed after the read, not the one it began with.
    server.answer(editorPaths.metadata, () => {
      state.databaseConnection = { mode: 'lan', label: '', reason: '', resource_id: '7' };
      return json(metadata);
    });
    await services.loadPosProductMetadata();
    expect(services.cachedPosProductMetadata()).toEqual(metadata);
  });

  it('are not kept while nobody is signed in', async () => {
    state.account = null;
    await services.loadPosProductMetadata();
    expect(sessionStorage).toHaveLength(0);
    expect(services.cachedPosProductMetadata()).toBeNull();
  });
});

describe('the choices of the editor', () => {
  const value = (name: string) => element<HTMLSelectElement>(`[name="${name}"]`).value;

  beforeEach(() => {
    provide({
      posUnitDisplayName: () => 'kg',
      renderPosUnitPickerOptions: () => {},
      closePosUnitPicker: () => {},
    });
    document.body.innerHTML = `<form id="posProductEditForm"><select name="category_code"></select>
      <input name="unit_code"><select name="subcategory_code"></select></form>`;
  });

  it('are those of the product; what the store does not have is not chosen', () => {
    // The unit field shows the name from the display service, kg, and not the list's own 公斤; B1
    // falls back to the empty option.
    fillPosProductSelects(metadata, 'A', '7', 'B1');
    expect([value('category_code'), value('unit_code'), value('subcategory_code')]).toEqual(['A', 'kg', '']);
    expect(element('option[value="A"]').textContent).toBe('粮油 · A');
    fillPosSubcategories(metadata, 'A', 'A1');
    expect(value('subcategory_code')).toBe('A1');
    fillPosProductSelects(metadata, 'A', '99');
    expect(value('unit_code')).toBe('99');
  });

  it('of a draft never count as read from the database', () => {
    const form = element<HTMLFormElement>('#posProductEditForm');
    // Set before filling, because the mark is read during the fill.
    form.dataset.offlineDraft = 'true';
    fillPosProductSelects(metadata);
    expect(state.posProductMetadata).toEqual(metadata);
    expect(services.cachedPosProductMetadata()).toBeNull();
    expect(formMetadata(form)).toEqual(metadata);
    expect(form.dataset.categorySnapshot).toBe(metadata.category_snapshot);
  });
});
