/*
 * Draws the list of templates and the details of the chosen one, and keeps their buttons in step
 * with the lock. `renderTemplates` builds the whole list from what is stored and then calls
 * `showChosen`, which touches only the marks, the details and the buttons; `showLock` is the
 * smallest step, for when only the lock has changed. Pictures are put in afterwards, as their
 * fonts have to be loaded first. Nothing stored is held here: each step reads it again.
 */
import type { LabelLayout, LabelTemplate } from '../../../contract/label-layout';
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { blank } from '../../ui/look/blank';
import { icon } from '../../ui/look/icons';
import { drawSample, labelDrawing } from '../layout/pictures';
import { sizeText } from '../layout/sizes';
import { chosenTemplate, library, storedTemplates } from './library';

const noneYet = blank(
  'blank',
  '还没有自己的模板',
  '打印页照打印机里的设置打印价签。要在保存商品时直接打印，先新建一个模板。',
);

/** What the name doesn't say. */
function factsOf({ name, design_layout: layout, width, height }: LabelTemplate): string {
  const facts = layout ? sizeText(layout) : `${width} × ${height} mm`;
  // A template `60 × 40 mm` without a layout has no facts left, while one of that size named `促销`
  // shows `60 × 40 mm`. What follows a name that begins the facts loses its leading ` · `.
  return facts.startsWith(name) ? facts.slice(name.length).replace(/^ · /, '') : facts;
}

/**
 * The span for the picture is left empty here and filled by `showPictures` once the card is in the
 * page.
 */
function card(template: LabelTemplate, isDefault: boolean): Markup {
  return html`<li><button class="template-card" type="button" data-template="${template.id}">
    <span class="template-picture"></span>
    <b class="one-line">${template.name}</b>
    <small><span class="one-line">${factsOf(template)}</span>${isDefault && html`<span class="template-default">${rawHtml(icon('check', 'small'))}默认</span>`}</small>
  </button></li>`;
}

/** The place stays empty where a picture can't be made: its template can still be used. */
function showPicture(place: Element | null, layout: LabelLayout | undefined): void {
  if (!place || !layout) return;
  try {
    place.replaceChildren(drawSample(layout).canvas);
  } catch {
    place.replaceChildren();
  }
}

const showChosenPicture = (): void =>
  showPicture($('#templateDetail .template-sheet'), chosenTemplate()?.design_layout);

function showPictures(): void {
  // Ids come from the storage, where any text passes as one, so they are escaped for the selector.
  for (const { id, design_layout: layout } of storedTemplates().templates)
    showPicture($(`[data-template="${CSS.escape(id)}"] .template-picture`), layout);
  showChosenPicture();
}

/**
 * Once fonts have been loaded, `drawPictures` waits for them instead of drawing everything twice.
 * It is false again after an empty list, for which nothing was loaded.
 */
let hasFonts = false;

/** Until their fonts are there, labels are drawn in another one. */
async function drawPictures(): Promise<void> {
  if (!hasFonts) showPictures();
  // Kept to compare after the wait: if the library has gone over to another user or database
  // meanwhile, that change draws its own pictures.
  const { key } = library;
  // Templates without a layout give an empty array, which `flatMap` drops.
  const layouts = storedTemplates().templates.flatMap(({ design_layout: layout }) => layout ?? []);
  // The async function turns an error thrown at once into a rejection too, and `allSettled` waits
  // for all: one font that fails doesn't keep the pictures from being drawn.
  await Promise.allSettled(layouts.map(async (layout) => labelDrawing().loadFonts(layout)));
  hasFonts = layouts.length > 0;
  if (key === library.key) showPictures();
}

const detailKey = (action: string): HTMLButtonElement | null => $(`[data-template-do="${action}"]`);

function showDetail(template: LabelTemplate, isDefault: boolean): void {
  const name = $<HTMLInputElement>('#templateName');
  if (name) name.value = template.name;
  const facts = $('#templateFacts');
  if (facts) facts.textContent = factsOf(template);
  const choose = detailKey('makeDefault');
  if (choose) choose.textContent = isDefault ? '正在使用' : '设为默认';
  choose?.classList.toggle('main', !isDefault);
  // Millimetres on the screen are those on the paper, as far as there is room.
  const { width_mm, height_mm } = template.design_layout?.label ?? {
    width_mm: template.width,
    height_mm: template.height,
  };
  // The shape is width by height: 60 × 40 mm gives 1.5.
  const style = `--label-width:${width_mm}mm;--label-shape:${width_mm / height_mm}`;
  $('#templateDetail .template-sheet')?.setAttribute('style', style);
}

export function showLock(): void {
  const { defaultId } = storedTemplates();
  const { isLocked } = library;
  const isDefault = chosenTemplate()?.id === defaultId;
  const controls = document.querySelectorAll<HTMLButtonElement | HTMLInputElement>(
    '#newTemplate, #templateDetail :is(button, input)',
  );
  // Sets every control by the lock alone, so it has to run before the two lines that also disable
  // keys for the default template.
  for (const control of controls) control.disabled = isLocked;
  const [choose, remove] = [detailKey('makeDefault'), detailKey('remove')];
  if (choose) choose.disabled = isLocked || isDefault;
  if (remove) remove.disabled = isLocked || isDefault;
  if (remove) remove.title = isDefault ? '先把其他模板设为默认，再删除这个。' : '';
}

/** The list stays as it is, and what is pressed in it. */
export function showChosen(): void {
  const shown = chosenTemplate();
  for (const button of document.querySelectorAll<HTMLElement>('#templateList [data-template]'))
    button.ariaPressed = String(button.dataset.template === shown?.id);
  const detail = $('#templateDetail');
  if (detail) detail.hidden = !shown;
  if (shown) showDetail(shown, shown.id === storedTemplates().defaultId);
  showLock();
  showChosenPicture();
}

export function renderTemplates(): void {
  const { templates, defaultId } = storedTemplates();
  setHtml($('#templateList'), html`${templates.map((template) => card(template, template.id === defaultId))}`);
  const place = $('#templateBlank');
  // Without a key it isn't known whose templates they are, so nobody is told that there are none.
  if (place) place.hidden = templates.length > 0 || !library.key;
  setHtml(place, noneYet);
  $('#newTemplate')?.classList.toggle('main', templates.length === 0);
  showChosen();
  // The new cards have lost their pictures. Nobody waits for this: the list can be used meanwhile.
  void drawPictures();
}

/** Whoever leaves the field by pressing another template has that one chosen, too. */
export function showNewName(template: LabelTemplate): void {
  const shown = $(`[data-template="${CSS.escape(template.id)}"]`);
  // The first span in `small` holds the facts; the mark of the default template comes after it.
  const [name, facts] = [shown?.querySelector('b'), shown?.querySelector('small > span')];
  if (name) name.textContent = template.name;
  if (facts) facts.textContent = factsOf(template);
  showChosen();
}
