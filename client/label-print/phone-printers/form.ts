/*
 * Fills, draws and checks the printer form as the phone needs it, and answers its extra buttons.
 * The form fields themselves hold the values, and which printer is meant is worked out anew from
 * the target, the address and the phone's state. The shared form calls the three functions of
 * phoneForm, while followPhoneForm adds the listeners. Changes by button go through
 * fillPrinterForm and then markChanged. Filling blanks counts as a change only if some text really
 * became different.
 */
import { $, setOptionalTextContent } from '../../core/dom';
import { services } from '../../core/services';
import { isPrinterAddress, phoneTarget } from '../phone-port/phone';
import { markChanged, renderPrinterForm } from '../printers-form/details';
import {
  clearMarks,
  formTexts,
  markInvalidPrinterField,
  printerField,
  refuseProblem,
  requireOutput,
  textIn,
} from '../printers-form/form';
import type { FormWays } from '../printers-form/form-ways';
import { drawSizes, fitFonts } from '../printers-form/label-size';
import { fillPrinterForm } from '../workbench-printer/profile-choice';
import { currentContextKey } from '../workbench-state/context';
import { isLocked, page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { problemOnPhone } from './form-checks';
import { languageHint, paperHint, rollsFor, settingsOf, stateSentence } from './form-texts';
import { modelOf, type PrinterModel } from './model';
import { deviceAt } from './printer-lists';

const changedElsewhere = '用户或商品数据库已改变，请重新加载';
const recommended = '已恢复推荐边距和文字大小；标签大小、纸张样式与打印机保持原设置。';

/**
 * An empty target never counts as the phone, whatever id the phone has.
 */
const isOnPhone = (): boolean => textIn('lpTarget') !== '' && textIn('lpTarget') === phoneTarget()?.id;
const isUnconfigured = (): boolean => !['TSPL', 'CPCL'].includes(textIn('lpProtocol'));

/**
 * The address decides the model only when the phone is the target; for a computer it isn't looked
 * at.
 */
const printerInForm = (): PrinterModel | 'computer' =>
  isOnPhone() ? modelOf(textIn('lpAddress'), page.phoneStatus) : 'computer';

/**
 * Only fields without text are filled. A typed 0 is the text '0', which isn't empty, so it stays.
 */
function fillEmpty(values: Readonly<Record<string, string | number>>): void {
  fillPrinterForm(Object.fromEntries(Object.entries(values).filter(([id]) => !textIn(id))));
}

/**
 * A chosen template brings its own margin, which may be 0; without one it is 1 mm.
 */
const recommendedMargin = (): number => (page.designLayout ? page.designLayout.paper.margin_mm : 1);

const isStyleWithGap = (): boolean => ['gap', 'black_mark'].includes(textIn('lpDetection'));

/**
 * The order matters: the model's protocol first, then the full settings of the built-in printer,
 * then general values for what is still blank. A new HM-A300 gets CPCL, 40 × 30, margin 1 and 203.
 * Its paper style stays empty, so that somebody has to choose it before saving.
 */
function fillEmptyFields(): void {
  // The protocol isn't among the form's texts, so it is added here; otherwise a filled-in protocol
  // would go unnoticed.
  const allTexts = () => JSON.stringify([formTexts(), textIn('lpProtocol')]);
  const before = allTexts();
  const printer = printerInForm();
  if (printer !== 'computer' && isUnconfigured()) fillPrinterForm({ lpProtocol: settingsOf(printer).lpProtocol });
  // This overwrites fields that already have text, so it is kept to a form with neither saved
  // settings nor a template.
  if (printer === 'builtin' && !page.profile && !page.designLayout) fillPrinterForm(settingsOf(printer));
  fillEmpty({ lpWidth: 40, lpHeight: 30, lpMargin: recommendedMargin(), lpOrientation: 'portrait', lpDpi: 203 });
  // Continuous paper has no gap to fill in; for the other two styles 2 mm is the start.
  if (isStyleWithGap()) fillEmpty({ lpGap: 2 });
  if (!['lpNameFont', 'lpPriceFont', 'lpSpecFont'].every(textIn)) fitFonts();
  // Opening complete, saved settings changes no text, so they aren't marked as changed and the
  // preview stays.
  if (allTexts() === before) return;
  page.settingsChanged = true;
  services.clearLabelPreview();
}

function showPaperStyle(): void {
  const style = textIn('lpDetection');
  for (const key of document.querySelectorAll<HTMLElement>('#lpPaperTypes [data-paper-style]'))
    key.ariaPressed = String(key.dataset.paperStyle === style);
  // The gap field is shown for gaps and black marks alike, since lpGap holds the measure for both.
  const gap = $('#lpGapLabel');
  if (gap) gap.hidden = !isStyleWithGap();
  setOptionalTextContent('lpPaperHint', paperHint(style));
}

function showLanguage(printer: PrinterModel | 'computer'): void {
  const label = printerField('lpProtocol')?.closest<HTMLElement>('label');
  // Nobody has to choose a protocol for the built-in printer or a computer. The hint below goes
  // only for a computer, as the built-in printer has a sentence of its own.
  if (label) label.hidden = printer === 'builtin' || printer === 'computer';
  const hint = $('#lpProtocolHint');
  if (hint) hint.hidden = printer === 'computer';
  setOptionalTextContent('lpProtocolText', printer === 'computer' ? '' : languageHint(printer));
  const maker = $('#lpMakerSettings');
  if (maker) maker.hidden = printer !== 'hm_a300';
}

function show(): void {
  const printer = printerInForm();
  const address = textIn('lpAddress');
  const name = printer === 'computer' ? textIn('lpQueue') || '电脑打印机' : deviceAt(address, page.phoneStatus)?.name;
  // With || an empty name falls back to the general one, too, not only a device that the phone
  // doesn't know.
  setOptionalTextContent('lpDeviceName', name || '蓝牙打印机');
  // Saved means both: there is a profile, and nothing was changed since.
  setOptionalTextContent('lpDeviceState', stateSentence(printer, page.profile !== null && !page.settingsChanged));
  drawSizes(rollsFor(printer));
  // The phone's printers have the shop's ready labels where no template was chosen: they fit the paper by themselves.
  const isReadyLabel = printer !== 'computer' && !page.temporaryTemplate;
  $('#lpAdvancedSettings')?.classList.toggle('ready-label', isReadyLabel);
  showPaperStyle();
  showLanguage(printer);
}

/**
 * The steps go from the general to the single field: the same user and shop, the old marks
 * removed, an output chosen, a printer address, then the values. A changed context throws before
 * any mark is touched.
 */
function check(): void {
  if (currentContextKey() !== page.contextKey) throw new Error(changedElsewhere);
  clearMarks();
  requireOutput();
  // Only the phone needs a Bluetooth address; a computer's printer is named by its queue.
  if (isOnPhone() && !isPrinterAddress(textIn('lpAddress'))) markInvalidPrinterField('lpTarget', '请先连接打印机。');
  const [printer, protocol] = [printerInForm(), textIn('lpProtocol')];
  refuseProblem(problemOnPhone({ texts: formTexts(), protocol, printer, layout: page.designLayout }));
}

/** For a printer on the belt or in the handheld, and for those of the shop's computers. */
export const phoneForm: FormWays = { fillEmptyFields, show, check };

/**
 * The gap is filled only after the new style stands in the form, because isStyleWithGap reads it
 * from there. A gap that was typed before is kept.
 */
function choosePaperStyle(style: string): void {
  fillPrinterForm({ lpDetection: style });
  if (isStyleWithGap()) fillEmpty({ lpGap: 2 });
  clearMarks();
  markChanged();
}

/**
 * Margin and fonts alone are set anew; size, paper style and printer keep what they have, as the
 * status says.
 */
function restoreRecommended(): void {
  fillPrinterForm({ lpMargin: recommendedMargin() });
  fitFonts();
  clearMarks();
  markChanged();
  setStatus(recommended);
}

/**
 * Only protocol and resolution are taken over, and nothing is saved yet.
 */
function useMakerSettings(): void {
  const { lpProtocol, lpDpi } = settingsOf('hm_a300');
  fillPrinterForm({ lpProtocol, lpDpi });
  markChanged();
  setStatus('已按厂家资料填好，请保存。');
}

export function followPhoneForm(): void {
  // One listener on the outer element serves the buttons inside it. A press on an icon or text
  // within a button is led to that button, and a press between buttons does nothing.
  const onPress = (id: string, act: (pressed: HTMLElement) => void) =>
    $(`#${id}`)?.addEventListener('click', ({ target }) => {
      const key = target instanceof Element ? target.closest('button') : null;
      // The lock is asked at the moment of the press, so the listeners can stay in place while the
      // page is busy.
      if (key && !isLocked()) act(key);
    });
  onPress('lpPaperTypes', ({ dataset }) => choosePaperStyle(dataset.paperStyle ?? ''));
  onPress('lpRestoreRecommended', restoreRecommended);
  onPress('lpMakerSettings', useMakerSettings);
  // While a size is typed, the kind of paper that has it is marked.
  $('#lpPrintSettings')?.addEventListener('input', renderPrinterForm);
}
