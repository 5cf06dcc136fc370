/*
 * Builds the card in which categories get their keys, reads the shop's settings into it and saves
 * them. load, save and followScreen share the variables below: the settings shown, the place they
 * belong to, a generation that outdates older reads, and a save still without a confirmed answer.
 * Each request takes a check from holdScreen before it starts and asks it again before its answer
 * is used. While a save is pending its payload stays as it was sent, and the other fields are
 * locked until it is confirmed or refused.
 */
import {
  type CategoryShortcut,
  type CategoryShortcutConfig,
  type CategoryShortcutReply,
  catalogPaths,
} from '../../../contract/catalog';
import { readFor } from '../../core/current';
import { $, html, rawHtml, setHtml } from '../../core/dom';
import { areaReady } from '../../core/later-areas';
import { withMarkup } from '../../core/later-markup';
import { errorMessage, errorStatus } from '../../core/requests/error';
import { services } from '../../core/services';
import { presentPlace } from '../../core/sessions/product-place';
import { randomUuid } from '../../core/values/random-uuid';
import { icon } from '../../ui/look/icons';
import { dropPendingSave, keepPendingSave, type PendingShortcutSave, readPendingSave } from './pending-save';
import { collectRows, emptyRow, keyRow } from './rows';
import { forgetTillKeys } from './till-copy';

/** Where the owner gives categories their keys. A save without an answer is asked again, unchanged, until there is one. */

const mostRows = 30;
const preserving = { preserveDatabaseSessionOnForbidden: true };

let settings: CategoryShortcutConfig | null = null;
let loadedScope = '';
/**
 * Goes up with each load and each time the page is left, so an answer from before can be told
 * apart even when the place is the same again.
 */
let generation = 0;
let isSaving = false;
/**
 * Also kept in session storage; this variable carries it where storage fails.
 */
let pending: PendingShortcutSave | null = null;

const page = (): HTMLElement | null => $('#legacyCashiers');
const card = (): HTMLDetailsElement | null => $<HTMLDetailsElement>('#categoryShortcutSettings');
const list = (): HTMLElement | null => $('#tillKeyRows');
const isShown = (): boolean => page()?.checkVisibility() === true;

/** What began now is dropped once the page shows something else. */
function holdScreen(): () => boolean {
  // Scope and generation are copied now, and the returned function compares them with the values
  // at the time it is called.
  const [scope, begun] = [loadedScope, generation];
  return () => isShown() && presentPlace() === scope && loadedScope === scope && generation === begun;
}

function tell(text: string): void {
  const status = $('#tillKeyStatus');
  if (status) status.textContent = text;
}

function showRows(entries: readonly Pick<CategoryShortcut, 'key' | 'category_id'>[]): void {
  const rows = list();
  if (rows) setHtml(rows, html`${entries.map((entry) => keyRow(entry, settings?.categories ?? []))}`);
}

function refreshControls(): void {
  // After a change of place the rows may still be those of the last one, so they can't be edited
  // or sent.
  const isCurrent = isShown() && presentPlace() === loadedScope;
  const isLocked = isSaving || !settings?.can_edit || !isCurrent;
  for (const control of card()?.querySelectorAll<HTMLButtonElement | HTMLInputElement>('button, input, select') ?? []) {
    // Refreshing stays possible without settings or the right to edit, since it is the way to get
    // new ones. With a save pending, the save button is the only other control left open, and it
    // then reads as a retry.
    if (control.id === 'refreshTillKeys') control.disabled = isSaving || !isShown();
    else control.disabled = isLocked || (pending !== null && control.id !== 'saveTillKeys');
  }
  const save = $('#saveTillKeys');
  if (save) save.textContent = pending ? '重试上次保存' : '保存到两边';
}

async function load(): Promise<void> {
  // Nothing is read for a closed card, nor during a save, whose answer needs the present scope and
  // settings. save calls load afterwards if the place has changed.
  if (!isShown() || !card()?.open || isSaving) return;
  loadedScope = presentPlace();
  generation += 1;
  // The stored save comes first. The one in memory counts only if it belongs to this place, so a
  // save for one shop is never retried in another.
  pending = readPendingSave(loadedScope) ?? (pending?.scope === loadedScope ? pending : null);
  settings = null;
  showRows([]);
  tell('正在读取快捷键…');
  refreshControls();
  // Taken after the generation has gone up; both this number and holdScreen must see the new
  // value, or the read would be outdated from its start.
  const begun = generation;
  const isCurrent = holdScreen();
  const readSettings = () => services.api<CategoryShortcutConfig>(catalogPaths.shortcuts, preserving);
  try {
    await areaReady('roster-copy').catch(() => {
      // Without copies the shop alone is asked.
    });
    if (!isCurrent()) return;
    // Shows the remembered copy first, so that there is something to look at while the shop is
    // asked.
    const ask = () => {
      showCopy('正在读取最新的快捷键。');
      return window.VarnoTeamBackup?.settingRequest('shortcuts', readSettings) ?? readSettings();
    };
    const reply = await readFor(services.teamPanelScope, ask, isCurrent);
    if (reply) show(reply);
  } catch (error) {
    showFailure(error);
  }
  if (isCurrent()) refreshControls();
  // What the page learns while it connects changes the scope: the answer was dropped, and nobody else asks again.
  else if (generation === begun && presentPlace() !== loadedScope) await load();
}

/** What the phone remembers, only to be read; false when that is nothing. */
function showCopy(reason: string): boolean {
  const copies = window.VarnoTeamBackup;
  // Replaces whatever settings were held, also with null when there is no copy.
  settings = copies?.cached('shortcuts') ?? null;
  showRows(settings?.items ?? []);
  if (copies && settings) tell(reason + copies.copyNote('shortcuts'));
  refreshControls();
  return settings !== null;
}

/** After a refusal there is no copy any more. */
function showFailure(error: unknown): void {
  if (!showCopy('门店还没有答复。')) tell(errorMessage(error) || '快捷键没有读取成功，请刷新。');
}

function show(reply: CategoryShortcutConfig): void {
  // The version is sent back with the next save, so a reply without a well-formed one is turned
  // away before it replaces the settings.
  const isWhole = Array.isArray(reply.items) && Array.isArray(reply.categories) && /^[\da-f]{64}$/.test(reply.version);
  if (reply.supported && !isWhole) throw new Error('快捷键资料不完整，请刷新');
  settings = reply;
  if (!reply.supported) {
    tell(reply.message || '这个商品数据库没有分类快捷键。');
    return;
  }
  // With a save pending, the rows show what the retry will send, not what the shop has now.
  showRows(pending?.payload.entries ?? reply.items);
  const example = `收银时输入价格和分类的键，例如 150${reply.items[0]?.key ?? 'A'}，就能卖没有条码的商品。`;
  tell(pending ? '上次保存还没有得到确认，请先重试。' : example);
}

function collectSave({ version }: CategoryShortcutConfig, rows: Element): PendingShortcutSave {
  const entries = collectRows(rows);
  return {
    scope: loadedScope,
    payload: { entries, expected_version: version, operation_id: randomUuid() },
  };
}

async function save(): Promise<void> {
  const rows = list();
  if (isSaving || !settings || !rows) return;
  // The rows belong to another place or aren't in view, so nothing is sent and the present
  // settings are read instead.
  if (!isShown() || presentPlace() !== loadedScope) return load();
  const isCurrent = holdScreen();
  try {
    // A retry keeps the first payload with its operation_id, so it is the same operation again; a
    // new id would make it a second one. Unfit rows throw here, before anything is stored or sent.
    pending ??= collectSave(settings, rows);
  } catch (error) {
    tell(errorMessage(error));
    return;
  }
  const sent = pending;
  // Stored before the request goes out, so that a reload in the middle still finds it.
  keepPendingSave(sent);
  isSaving = true;
  refreshControls();
  tell('正在保存…');
  try {
    const reply = await services.api<CategoryShortcutReply>(catalogPaths.shortcuts, {
      ...preserving,
      method: 'PUT',
      json: sent.payload,
    });
    // When the screen has changed, the answer is dropped but the stored save remains, and the next
    // load for that place offers it for a retry.
    if (isCurrent()) finish(reply, sent);
  } catch (error) {
    if (isCurrent()) fail(error, sent);
  } finally {
    isSaving = false;
    refreshControls();
    // load refuses to run while isSaving is set, so a change of place during the save is caught up
    // with here, after the flag is cleared.
    if (presentPlace() !== loadedScope) void load();
  }
}

function finish(reply: CategoryShortcutReply, { scope, payload }: PendingShortcutSave): void {
  // The answer must name this operation and the same resource as the settings shown. Otherwise the
  // error goes through save's catch to fail, and nothing below is changed.
  const isOurs =
    reply.status === 'completed' &&
    reply.operation_id === payload.operation_id &&
    reply.resource_id === settings?.resource_id;
  if (!isOurs) throw new Error('保存结果与这次修改不一致，请重试原保存。');
  dropPendingSave(scope);
  pending = null;
  settings = reply;
  keepCopy(reply);
  showRows(reply.items);
  tell('已保存。收银台重新打开后使用新的快捷键。');
  forgetTillKeys();
}

/**
 * By now the save is confirmed. An error from the copies is swallowed, because it would otherwise
 * reach fail and look like a failed save.
 */
function keepCopy(reply: CategoryShortcutReply): void {
  try {
    window.VarnoTeamBackup?.invalidate();
    window.VarnoTeamBackup?.rememberSetting('shortcuts', reply);
  } catch {
    // The copy is older until the keys are read again.
  }
}

/** What the shop has refused for good would be refused again: then the rows are free to be changed. */
const refusals = [400, 403, 404, 413, 422];

/**
 * A conflict (409) drops the save and empties the rows, so the settings must be read again. A
 * lasting refusal, such as 422, drops only the save and leaves the rows to be corrected. Anything
 * else keeps it pending for a retry.
 */
function fail(error: unknown, { scope }: PendingShortcutSave): void {
  const status = errorStatus(error);
  const isStale = status === 409;
  if (isStale || refusals.includes(status)) {
    dropPendingSave(scope);
    pending = null;
  }
  if (isStale) {
    settings = null;
    showRows([]);
    tell('配置已变化，请刷新后重新选择。');
  } else tell(errorMessage(error) || '保存尚未确认，请重试原保存');
}

/** The page was left or now belongs to others: what is on its way is dropped. */
function followScreen(): void {
  // An empty loadedScope means that nothing has been read yet, which is no change of place.
  const isGone = !isShown() || (loadedScope !== '' && presentPlace() !== loadedScope);
  if (isGone) {
    generation += 1;
    settings = null;
    showRows([]);
    // During a save both stay, because save still compares loadedScope when it ends. Clearing
    // pending here leaves the stored copy alone.
    if (!isSaving) [pending, loadedScope] = [null, ''];
  }
  // Runs on each change seen by the observer, so it loads only if there are no settings yet and no
  // save is open.
  if (isShown() && card()?.open && !settings && !isSaving && !pending) void load();
}

const markup = html`<details class="card account-action-details" id="categoryShortcutSettings">
  <summary><span class="interaction-feedback-icon" aria-hidden="true">键</span><h3>分类快捷键</h3><span class="fold-toggle" aria-hidden="true"><span>展开</span><span>收起</span>${rawHtml(icon('down', 'small'))}</span></summary>
  <form class="till-keys" id="tillKeyForm">
    <p class="till-key-head" aria-hidden="true"><span>按键</span><span>分类</span></p>
    <ul id="tillKeyRows"></ul>
    <p class="till-key-actions">
      <button class="key" type="button" id="addTillKey">添加快捷键</button>
      <button class="key" type="button" id="refreshTillKeys">刷新</button>
      <button class="key main" type="submit" id="saveTillKeys">保存到两边</button>
    </p>
  </form>
  <p class="till-key-status" id="tillKeyStatus" role="status"></p>
</details>`;

/** Waits for the page of the cashiers. */
export const startKeySettings = (): void => withMarkup('cashiers', buildSettings);

/**
 * The markup goes in before the lookups below, which would find nothing otherwise and attach no
 * listeners.
 */
function buildSettings(): void {
  const place = page()?.querySelector('#cashierTillKeys');
  if (!place) return;
  setHtml(place, markup);
  // Toggle fires on closing too; load returns at once when the card isn't open.
  card()?.addEventListener('toggle', () => void load());
  $('#tillKeyForm')?.addEventListener('submit', (event) => {
    event.preventDefault();
    void save();
  });
  $('#addTillKey')?.addEventListener('click', addRow);
  $('#refreshTillKeys')?.addEventListener('click', () => {
    // A fresh read would not settle what became of the save, so the user is sent to the retry
    // first.
    if (pending) tell('上次保存结果待核对，请先重试原保存。');
    else void load();
  });
  list()?.addEventListener('input', ({ target }) => {
    if (target instanceof HTMLInputElement) target.value = target.value.toUpperCase();
  });
  // The list keeps its listeners while its rows are replaced, so rows added later need none of
  // their own. Removing one changes only the page until it is saved.
  list()?.addEventListener('click', ({ target }) => {
    if (target instanceof Element && target.closest('[data-remove-key]')) target.closest('li')?.remove();
  });
  const shown = page();
  // Only the page's own attributes are watched, such as hidden or class, not those of the elements
  // inside it.
  if (shown) new MutationObserver(followScreen).observe(shown, { attributes: true });
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden && !pending) void load();
  });
}

function addRow(): void {
  const rows = list();
  // At 30 rows the button does nothing more.
  if (!rows || rows.children.length >= mostRows) return;
  // Appending leaves the other rows as typed; showRows would draw them all anew and lose unsaved
  // input.
  rows.insertAdjacentHTML('beforeend', keyRow(emptyRow, settings?.categories ?? []).text);
  rows.lastElementChild?.querySelector('input')?.focus();
}
