/*
 * Fills the dialog for a new template and turns what is pressed or typed there into a stored one.
 * Each size button carries a text such as `roll-2` or `printer`, which the click handler turns
 * back into a size or into the printer's own template; the form for an own size goes through a
 * check first. Both ways end in `create`, which saves, closes the dialog and draws the list again,
 * while `attempt` shows a failure in the dialog.
 */
import type { LabelTemplate } from '../../../contract/label-layout';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { parseNumber } from '../../ui/numbers/argentine-numbers';
import { problemOf } from '../layout/checks';
import { plainTemplate, templateOfPrinter } from '../layout/new-template';
import { labelDrawing } from '../layout/pictures';
import { type LabelSize, ownSize, rollSizes, sheetSizes, sizeName, sizeText } from '../layout/sizes';
import { library, saveTemplate } from './library';
import { renderTemplates } from './list';

const dialog = (): HTMLDialogElement | null => $('#templateSizes');

export const closeSizes = (): void => dialog()?.close();

const longestSheetMm = 60;

/** The label as a white sheet in its own proportions. */
function sheetOf({ label }: LabelSize): Markup {
  // Height counts one and a half times, so no picture is over 60 px wide or 40 px high: 100 × 100
  // mm gives 60 / 150 = 0.4, thus 40 × 40 px. The last 60 keeps small labels from being enlarged:
  // 30 × 20 mm stays 30 × 20 px.
  const scale = longestSheetMm / Math.max(label.width_mm, label.height_mm * 1.5, 60);
  return html`<i style="width:${label.width_mm * scale}px;height:${label.height_mm * scale}px"></i>`;
}

const choices = (title: string, sizes: readonly LabelSize[], group: string): Markup => html`<h3>${title}</h3>
  <ul>${sizes.map((size, place) => {
    const [, count, label] = sizeText(size).split(' · ');
    return html`<li><button class="template-size" type="button" data-size="${group}-${place}">${sheetOf(size)}<b>${count ?? sizeName(size)}</b>${label && html`<small>${label}</small>`}</button></li>`;
  })}</ul>`;

/**
 * The names must be those given to `choices`, and the lists the same ones, as a button holds only
 * a name and a place in the list.
 */
const groups: Readonly<Record<string, readonly LabelSize[]>> = { roll: rollSizes, sheet: sheetSizes };

function printersOwn(): LabelTemplate | null {
  return templateOfPrinter(library.host?.current() ?? {}, labelDrawing());
}

function openSizes(): void {
  const current = printersOwn();
  setHtml(
    $('#templateSizeChoices'),
    html`${current && html`<button class="key" type="button" data-size="printer">和打印机设置一样（${current.name}）</button>`}
      ${choices('标签卷纸', rollSizes, 'roll')}${choices('A4 不干胶纸', sheetSizes, 'sheet')}`,
  );
  showProblem('');
  dialog()?.showModal();
}

function sizeNamed(name: string): LabelSize | undefined {
  // `roll-2` gives the third roll size; `printer` and an empty name belong to no group and give
  // undefined.
  const [group = '', place] = name.split('-');
  return groups[group]?.[Number(place)];
}

function create(template: LabelTemplate | null): void {
  // Labels may begin to print while this dialog is open: the lock disables the key that opens it,
  // but doesn't close it.
  if (!template || library.isLocked) return;
  // When this throws, the lines below don't run: the dialog stays open for the message.
  saveTemplate(template);
  closeSizes();
  renderTemplates();
}

const plain = (size: LabelSize): LabelTemplate => plainTemplate(size, labelDrawing());

function showProblem(text: string): void {
  const place = $('#templateOwnSize [role="alert"]');
  if (place) place.textContent = text;
}

function createOwn(form: HTMLFormElement): void {
  const side = (name: string): number => parseNumber(new FormData(form).get(name)) ?? 0;
  const size = ownSize(side('width'), side('height'));
  const problem = problemOf({ schema: 1, ...size, paper: { ...size.paper, orientation: 'portrait' }, objects: [] });
  if (problem) throw new Error(problem);
  create(plain(size));
}

/** Says in the dialog why it didn't work. */
function attempt(work: () => void): void {
  try {
    showProblem('');
    work();
  } catch (error) {
    showProblem(errorMessage(error));
  }
}

export function startCreating(): void {
  $('#newTemplate')?.addEventListener('click', openSizes);
  dialog()?.addEventListener('click', ({ target }) => {
    if (!(target instanceof Element)) return;
    if (target.closest('[data-close-sizes]')) closeSizes();
    const name = target.closest<HTMLElement>('[data-size]')?.dataset.size;
    const size = sizeNamed(name ?? '');
    if (name === 'printer') attempt(() => create(printersOwn()));
    else if (size) attempt(() => create(plain(size)));
  });
  $<HTMLFormElement>('#templateOwnSize')?.addEventListener('submit', (event) => {
    event.preventDefault();
    if (event.currentTarget instanceof HTMLFormElement) {
      const form = event.currentTarget;
      attempt(() => createOwn(form));
    }
  });
}
