/*
 * Draws the supplier groups of the edited product and turns clicks, typing and choices in them
 * into changes of the shared state. Each drawing builds the section anew from shown.state, so the
 * cursor is noted before and put back after. Choosing, adding and removing change the state first
 * and then draw; typed text is stored without drawing, which leaves the field alone. The listeners
 * sit on the form and not on the buttons, so they go on working after each drawing.
 */
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { icon } from '../../ui/look/icons';
import { openCandidates } from '../code-fill/candidates';
import { canFillCodes, fillSupplierCodes } from '../code-fill/fill';
import { refreshCore } from '../supplier-groups/draft';
import {
  addGroup,
  chooseSupplier,
  isLinkGroup,
  keyOfGroup,
  mostGroups,
  removeGroup,
  type SupplierGroup,
  typeIntoGroup,
} from '../supplier-groups/groups';
import { isCurrentState, isReady, type SupplierGroupState, shown } from '../supplier-groups/shown';
import { supplierCard } from './cards';
import { ensureContainer, groupContainer, hideTypedSupplier, typedSupplier } from './container';
import { closePicker, isPickerOpen } from './phone-menu';

/** The suppliers of the product, as a part of its editor. */

const alreadyThere = '这家供应商已添加，请在原输入组修改。';

export function drawSection(): void {
  const { state } = shown;
  // Has to come before the picker is closed and the markup replaced: afterwards neither the
  // focused field nor the open picker could be told. The function it gives back runs once the new
  // elements stand there.
  const goOn = holdCursor();
  closePicker();
  const container = state ? ensureContainer() : groupContainer();
  hideTypedSupplier(state !== null);
  if (!container) return;
  setHtml(container, state ? section(state) : html``);
  goOn();
  // The line of the closed section is written only when there is a state; otherwise its text is
  // left as it is.
  if (state) $('[data-fold-gist="supplier"]')?.replaceChildren(gistOf(state));
}

/** Codes may be found while the user types: he goes on where he was, also in the name of a supplier that he looks for. */
function holdCursor(): () => void {
  const field = document.activeElement;
  // A field without an id could not be found again, and one outside the container is not replaced,
  // so for both there is nothing to restore.
  if (!field?.id || !groupContainer()?.contains(field)) return () => {};
  const input = field instanceof HTMLInputElement ? field : null;
  const { value = '', selectionStart = null, selectionEnd = null } = input ?? {};
  const isLookingFor = input !== null && isPickerOpen(input);
  return () => {
    // Looked up by id because the old element has been replaced; the group may also be gone, and
    // then nothing gets the focus.
    const present = document.getElementById(field.id);
    present?.focus({ preventScroll: true });
    if (!(present instanceof HTMLInputElement) || present.disabled) return;
    // Text in a supplier search is put back by hand. It comes before the selection, since setting
    // a value moves the cursor: with LUM typed and the cursor behind the U, the value is restored
    // first and position 2 after it. The input event then tells the listeners, as if the user had
    // typed.
    if (isLookingFor) present.value = value;
    present.setSelectionRange(selectionStart, selectionEnd);
    if (isLookingFor) present.dispatchEvent(new InputEvent('input', { bubbles: true }));
  };
}

/** What the closed section says. */
function gistOf({ groups, loading, error }: SupplierGroupState): string {
  // Groups without a supplier don't count. With three linked groups the first of which is S2,
  // others holds two, and the line reads S2 等 3 家.
  const [first, ...others] = groups.filter(isLinkGroup);
  if (first) return others.length > 0 ? `${first.name} 等 ${others.length + 1} 家` : first.name;
  if (loading) return '';
  // A failed read is told before the typed name, so that name isn't taken for the answer of the
  // database.
  return error ? '没有读到' : typedSupplier() || '未选择';
}

/**
 * The leading space is needed, as this text is put directly behind the closing quote of another
 * attribute.
 */
const disabledUnless = (isAllowed: boolean): Markup | false => !isAllowed && rawHtml(' disabled');

function section(state: SupplierGroupState): Markup {
  const { groups, catalogCandidates, catalogReview } = state;
  const hasCandidates = catalogCandidates.length + catalogReview.length > 0;
  // On the phone the add button stands in the heading as an icon without words; elsewhere it
  // follows the cards with its label.
  const phone = isAndroidApp();
  return html`${heading(state, phone)}
    <p class="note supplier-group-status" id="supplierGroupStatus" role="status">${statusOf(state)}</p>
    ${state.refreshFailed && !state.loading && html`<button class="key" type="button" data-refresh-suppliers>重新核对</button>`}
    ${hasCandidates && html`<button class="key" type="button" data-open-candidates>选择包装对应的供方码</button>`}
    ${groups.map((group, index) => supplierCard(state, group, index))}
    ${!phone && addButton(state, '再加一家')}`;
}

function heading(state: SupplierGroupState, phone: boolean): Markup {
  const { groups, catalogLoading, catalogVersion, loading } = state;
  // A version below 1 counts as no code table, but only after loading, so the hint doesn't show
  // too early.
  const hint = !loading && catalogVersion < 1 && '门店电脑还没有供方码表';
  return html`<div class="supplier-groups-heading${phone && ' supplier-groups-heading-inline'}">
    <span class="supplier-groups-mark">${rawHtml(icon('shelf', 'small supplier-group-icon'))}</span>
    <span class="visually-hidden">供应商信息</span>
    <span class="supplier-groups-count">${groups.filter(isLinkGroup).length} 家</span>
    <button class="key secondary supplier-group-acquire" type="button" title="${hint || ''}"${disabledUnless(
      canFillCodes(state),
    )}>${catalogLoading ? '正在查找…' : '获取供方码'}</button>
    ${phone && addButton(state, '')}
  </div>`;
}

const addButton = (state: SupplierGroupState, label: string): Markup =>
  html`<button class="key${!label && ' icon-only'} supplier-group-add" type="button" aria-label="新建供应商关联"${disabledUnless(
    isReady(state) && state.groups.length < mostGroups,
  )}>${rawHtml(icon('plus', 'small'))}${label}</button>`;

/**
 * While loading, older messages are hidden. After that a message about the codes goes before an
 * error, which shows only when there is no such message.
 */
const statusOf = ({ loading, catalogMessage, error }: SupplierGroupState): string =>
  loading ? '正在读取供应商…' : catalogMessage || error;

function tellStatus(text: string): void {
  $('#supplierGroupStatus')?.replaceChildren(text);
}

/** The group that a control of the section belongs to. */
export function groupAt(target: EventTarget | null): SupplierGroup | undefined {
  const card = target instanceof Element ? target.closest<HTMLElement>('.product-supplier-group') : null;
  // Found by key and not by position, so the right group is met also after others were removed.
  return shown.state?.groups.find((group) => keyOfGroup(group) === card?.dataset.supplierKey);
}

export function chooseForGroup(group: SupplierGroup, key: string): void {
  const { state } = shown;
  if (!isReady(state)) return;
  // Drawn also when the choice is refused, so that the control shows the supplier of the state
  // again. The message has to follow, because drawing writes the status line anew.
  const isChosen = chooseSupplier(state, group, key);
  drawSection();
  if (!isChosen) tellStatus(alreadyThere);
}

function add(state: SupplierGroupState): void {
  addGroup(state);
  drawSection();
  const last = state.groups.length - 1;
  // The new group is looked for in the last place. Its card may hold a select or a picker, so both
  // ids are tried.
  const added = $(`#supplierGroupSelect${last}, #supplierGroupPicker${last}`);
  added?.focus({ preventScroll: true });
  added?.scrollIntoView({ block: 'nearest' });
}

function remove(state: SupplierGroupState, group: SupplierGroup): void {
  removeGroup(state, group);
  drawSection();
  // The next key press belongs to the section still.
  $('.supplier-group-add')?.focus({ preventScroll: true });
}

function press({ target }: MouseEvent): void {
  const { state } = shown;
  const button = target instanceof Element ? target.closest('button') : null;
  if (!state || !button) return;
  // Stands before the test for readiness, since checking again is offered just when a refresh has
  // failed. The other buttons need groups that are ready.
  if (button.matches('[data-refresh-suppliers]')) void refreshCore(state);
  else if (!isReady(state)) return;
  else if (button.matches('.supplier-group-add')) add(state);
  else if (button.matches('.supplier-group-acquire')) void fillSupplierCodes();
  else if (button.matches('[data-open-candidates]')) openCandidates();
  else if (button.matches('.supplier-group-remove')) {
    const group = groupAt(button);
    if (group) remove(state, group);
  }
}

/** What was typed stays, also while the product is being read anew. */
function takeText({ target }: Event): void {
  const group = groupAt(target);
  if (!group || !(target instanceof HTMLInputElement) || !isCurrentState(shown.state)) return;
  const { groupText } = target.dataset;
  // Only fields marked with one of these two names are stored; other inputs of the section, such
  // as a supplier search, pass by.
  if (groupText === 'item_code' || groupText === 'item_name') typeIntoGroup(group, groupText, target.value);
}

function takeSelection({ target }: Event): void {
  const group = groupAt(target);
  if (group && target instanceof HTMLSelectElement) chooseForGroup(group, target.value);
}

/** The section stands in the form of the editor and comes and goes with its products. */
export function startSection(form: HTMLFormElement): void {
  // The container is looked up at each event, because it comes and goes while the form stays.
  // Events from other parts of the form are left alone.
  const within = <Kind extends Event>(answer: (event: Kind) => void) => {
    return (event: Kind): void => {
      if (event.target instanceof Node && groupContainer()?.contains(event.target)) answer(event);
    };
  };
  form.addEventListener('click', within(press));
  form.addEventListener('input', within(takeText));
  form.addEventListener('change', within(takeSelection));
  form.addEventListener('reset', (event) => {
    // The reset event comes before the fields are put back, and a later listener may still cancel
    // it. When a script calls reset, both are settled by the time the microtask runs, and the
    // section is drawn from the state, so the user's changes stay visible.
    queueMicrotask(() => {
      if (!event.defaultPrevented && isCurrentState(shown.state)) drawSection();
    });
  });
}
