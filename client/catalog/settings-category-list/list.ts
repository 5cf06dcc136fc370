/*
 * Reads the categories of the chosen database into `records`, which the rendering and the tax
 * lookup share. A read first shows what the device remembers, to look at only, and then asks the
 * shop, whose list replaces it, is stored and can be changed. `generation` goes up with each read,
 * so that a late answer finds itself out of date. A broken connection may be tried again after a
 * while, and a refusal empties both the list and its stored copy.
 */
import type { CategoryRecord } from '../../../contract/catalog';
import { holdCurrent } from '../../core/current';
import { $, html, setHtml } from '../../core/dom';
import { errorMessage, errorStatus } from '../../core/requests/error';
import { services } from '../../core/services';
import { untilConnected } from '../../core/sessions/finding-shop';
import { readJson, removeStored, writeJson } from '../../core/storage';
import { mayChangeCatalogue, readOnlyReason } from '../settings-changes/may-change';
import { provisionalCategories } from './provisional';
import { cancelCatalogFoundationRetry, scheduleCatalogFoundationRetry } from './retry';

/** The categories of the chosen database: at once those that the device remembers, then those that the shop has. */

let records: CategoryRecord[] = [];
let generation = 0;
/** Since the last read began, the shop has answered. */
let isLoaded = false;

export const noDatabase = '请先选择已经授权的商品数据库。';
const readingCategories = '正在读取分类…';
const resourceId = (): string => String(services.catalogFoundationResource()?.id ?? '');
const rememberedKey = (scope: string): string => services.catalogCategoryKey(scope);

/**
 * Answers in percent, as text: 1050 gives "10.5" and 2100 gives "21". An id that isn't in the list
 * gives undefined.
 */
export function taxOfCategory(id: string): string | undefined {
  const category = records.find((record) => String(record.id) === id);
  return category && String(category.tax_rate_bp / 100);
}

type Look = 'loading' | 'ready' | 'failed';

function tell(look: Look, text: string): void {
  const status = $('#catalogFoundationStatus');
  if (!status) return;
  status.dataset.look = look;
  status.textContent = text;
}

/**
 * The toggle depends on the right to edit alone, the submit button also on an answer from the
 * shop. Call this again whenever either may have changed.
 */
export function refreshCreation(): void {
  const mayCreate = mayChangeCatalogue();
  const toggle = $<HTMLButtonElement>('#catalogCategoryCreateToggle');
  if (toggle) toggle.disabled = !mayCreate;
  const submit = $<HTMLButtonElement>('#catalogCategoryForm [type="submit"]');
  if (submit) submit.disabled = !isLoaded || !mayCreate;
}

function renderCatalogCategories(list: readonly CategoryRecord[] = [], emptyMessage = ''): void {
  const parents = $<HTMLSelectElement>('#catalogCategoryParent');
  if (!parents || !$('#catalogCategoryList')) return;
  // Only active categories without a parent are offered, so that a new one can't be put below the
  // second level.
  const firsts = list.filter(({ active, parent_id }) => active !== false && !parent_id);
  // Read before the options are replaced, which loses the selection.
  const { value } = parents;
  setHtml(
    parents,
    html`<option value="">一级分类</option>${firsts.map(({ id, name }) => html`<option value="${id}">${name}</option>`)}`,
  );
  // Whoever is filling in the form hasn't chosen another one.
  if (firsts.some(({ id }) => String(id) === value)) parents.value = value;
  const resource = resourceId();
  const isSame = holdCurrent(() => generation, resourceId);
  void window.VarnoCategorySettings?.render(list, {
    resource_id: resource,
    emptyMessage,
    // Worked out when it is called, not when the list is rendered: it turns false as soon as
    // another read begins, the database changes or the right to edit is gone.
    current: () => isLoaded && resource !== '' && isSame() && mayChangeCatalogue(),
    reload: loadCatalogFoundation,
  });
}

/**
 * Tries the cache, then the stored list, then the product metadata of the app. The last two count
 * only when the context lets the backup be read and isn't denied. Null means that nothing is
 * known, while an empty array is a known list without entries.
 */
function remembered(scope: string): CategoryRecord[] | null {
  const reference = window.VarnoCatalogReference;
  const cached = reference?.cached('categories');
  if (Array.isArray(cached)) return cached;
  const context = reference?.context();
  if (!context?.canReadBackup || context.denied) return null;
  const stored = readJson(rememberedKey(scope));
  if (Array.isArray(stored)) return stored;
  const metadata = window.LumatraAppBridge?.offlineProductMetadata();
  return Array.isArray(metadata?.categories) ? provisionalCategories(metadata) : null;
}

/** Answers null when something else is shown by then, or nothing could be read. */
export const loadCatalogFoundation = (): Promise<{ categories: CategoryRecord[] } | null> => load(0);

async function load(attempt: number): Promise<{ categories: CategoryRecord[] } | null> {
  // A read that starts now takes the place of a retry that is still waiting, so the two don't both
  // run.
  cancelCatalogFoundationRetry();
  if (!$('#catalogFoundationStatus')) return null;
  // Raised before anything is awaited, so that earlier reads are out of date from here on.
  generation += 1;
  isLoaded = false;
  refreshCreation();
  if (!resourceId()) {
    // Whether there is a database is known once the page is connected, and then the list may have been read.
    const isNewest = holdCurrent(() => generation);
    tell('loading', readingCategories);
    await untilConnected();
    if (!isNewest()) return null;
  }
  // Asked a second time, because connecting may have brought a database.
  if (!resourceId()) {
    records = [];
    tell('failed', noDatabase);
    renderCatalogCategories([], '连接商品数据库后，这里显示分类');
    return null;
  }
  const scope = services.catalogBackupScopeKey();
  // The scope is watched as well, since choosing another database doesn't raise the generation by
  // itself.
  const isCurrent = holdCurrent(() => generation, services.catalogBackupScopeKey);
  const atHand = remembered(scope);
  records = atHand ?? [];
  const isOffline = window.VarnoCatalogReference?.context().offline === true;
  const waiting = isOffline ? '离线时没有可以显示的分类' : readingCategories;
  renderCatalogCategories(records, waiting);
  // Ends without asking the shop. isLoaded stays false, so what is shown can't be changed.
  if (isOffline) {
    tell('loading', atHand ? '当前离线，显示上次读取的分类，只能查看。' : '当前离线，连上网络后会显示分类。');
    return null;
  }
  tell('loading', atHand ? '正在读取最新的分类…' : readingCategories);
  try {
    const reply = await window.VarnoCatalogReference?.categories();
    // Checked before take, or a late answer would replace the list of another database.
    if (!isCurrent() || isDenied()) return null;
    take(scope, reply?.items);
  } catch (error) {
    if (!isCurrent()) return null;
    // The retry is scheduled before fail runs, because its note goes into the message. After the
    // first failure that is "（3 秒后自动重试，第 1/3 次）"; it is empty when no retry follows.
    fail(error, atHand !== null, scheduleCatalogFoundationRetry(error, attempt, isCurrent, load));
  }
  return isCurrent() ? { categories: records } : null;
}

const isDenied = (): boolean => window.VarnoCatalogReference?.context().denied === true;

function take(scope: string, list: CategoryRecord[] | undefined): void {
  // Thrown inside the try of load, so an incomplete answer is reported like a failed request.
  if (!Array.isArray(list)) throw new Error('分类资料不完整，请刷新');
  records = list;
  window.VarnoCatalogReference?.remember('categories', list);
  writeJson(rememberedKey(scope), list);
  // Set before the rendering and refreshCreation, which both depend on it.
  isLoaded = true;
  renderCatalogCategories(records);
  refreshCreation();
  tell('ready', readOnlyReason());
}

function fail(error: unknown, hadList: boolean, retryNote: string): void {
  const message = errorMessage(error);
  const isRefused = [401, 403].includes(errorStatus(error)) || isDenied();
  if (isRefused) {
    records = [];
    // load has just checked that the scope is unchanged, so this is the key that the read began
    // with.
    removeStored(rememberedKey(services.catalogBackupScopeKey()));
  }
  // After an ordinary failure a list that was at hand stays on the page; a refusal clears it in
  // any case.
  if (isRefused || !hadList) renderCatalogCategories([], `分类没有读取成功：${message}`);
  const note = hadList ? '显示的是上次读取的分类，只能查看。' : '';
  tell('failed', isRefused ? message : `${note}读取失败：${message}${retryNote}`);
}

/** The shop has closed its lists to this device. */
export function forgetDeniedCategories(event: Event): void {
  const scope = event instanceof CustomEvent ? event.detail?.scope : undefined;
  // A denial for another database must not empty the list that is shown now.
  if (scope !== services.catalogBackupScopeKey()) return;
  const message = '店主没有向此设备开放商品资料。';
  records = [];
  isLoaded = false;
  renderCatalogCategories([], message);
  refreshCreation();
  tell('failed', message);
}
