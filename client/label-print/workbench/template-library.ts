/*
 * Carries label templates between the printer's form with its page state and the label design
 * area, which receives templatesHost at start-up. Reading builds a partial template from the
 * filled fields; applying writes one back into the form and marks the settings as changed. A
 * change of the default template ends the temporary one.
 */
import type { LabelLayout, LabelTemplate } from '../../../contract/label-layout';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import type { LabelTemplatesHost } from '../../label-design/services';
import { parseNumber } from '../../ui/numbers/argentine-numbers';
import { isKindProfile } from '../phone-port/phone';
import { fillPrinterForm, selectProfile } from '../workbench-printer/profile-choice';
import { currentContextKey } from '../workbench-state/context';
import { page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';

/** The printer's form by the template's members. */
const fields = {
  width: 'lpWidth',
  height: 'lpHeight',
  margin: 'lpMargin',
  nameFont: 'lpNameFont',
  priceFont: 'lpPriceFont',
  specFont: 'lpSpecFont',
} as const satisfies Partial<Record<keyof LabelTemplate, string>>;

/**
 * Fields that are absent or hold no number are left out instead of being passed on as null.
 */
function current(): Partial<LabelTemplate> {
  const filled = Object.entries(fields).flatMap(([member, id]) => {
    const number = parseNumber($<HTMLInputElement>(`#${id}`)?.value);
    return number === null ? [] : [[member, number]];
  });
  const { designLayout } = page;
  return { ...Object.fromEntries(filled), ...(designLayout ? { design_layout: structuredClone(designLayout) } : {}) };
}

/** The paper as it lies in the printer. */
function paperValues({ paper, grid }: LabelLayout): Record<string, string | number> {
  // A landscape layout of 50 by 30 mm gives a form width of 30 and a height of 50.
  const isTurned = paper.orientation === 'landscape';
  return {
    lpWidth: isTurned ? paper.height_mm : paper.width_mm,
    lpHeight: isTurned ? paper.width_mm : paper.height_mm,
    lpMargin: paper.margin_mm,
    lpOrientation: paper.orientation,
    ...(grid.rows * grid.columns > 1 ? { lpDetection: 'continuous' } : {}),
  };
}

/** Prints with this template for once: the form says so, and the printer's settings keep theirs until they are saved. */
function apply(template: LabelTemplate): void {
  const { design_layout: layout } = template;
  page.temporaryTemplate = true;
  // Copied, so that work on the page can't alter the template; without a layout the design before
  // it is dropped.
  page.designLayout = structuredClone(layout ?? null);
  fillPrinterForm(Object.fromEntries(Object.entries(fields).map(([member, id]) => [id, template[member as 'width']])));
  // Has to come second, since the layout's paper overrides the template's own width, height and
  // margin.
  if (layout) fillPrinterForm(paperValues(layout));
  page.settingsChanged = true;
  services.clearLabelPreview();
  services.openPrinterDetails();
  setStatus(`已套用模板“${template.name}”，保存打印设置后即可打印。`);
}

/** A shop with one printer has nothing to choose. */
export function selectOnlyPrinter(): boolean {
  // A second match is enough to know that there is a choice.
  const [only, another] = page.profiles.filter((profile) => !isKindProfile(profile));
  if (!only || another || page.profile || page.settingsChanged) return false;
  selectProfile(only.id);
  return true;
}

function defaultChanged(): void {
  page.temporaryTemplate = false;
  // The preview is cleared here only when no printer was selected just now.
  if (!page.initialised || !selectOnlyPrinter()) services.clearLabelPreview();
}

export const templatesHost: LabelTemplatesHost = {
  contextKey: currentContextKey,
  current,
  defaultChanged,
  // Looked up at each call, because the service may be provided after this object is built.
  previewLayout: (layout) => services.previewLabelLayout(layout),
  apply,
};
