/*
 * Runs the designer's dialog from opening to closing. Opening stores the host and the callback for
 * saving, shows the dialog and begins a design. Presses within the dialog are then looked up in
 * one table of actions, which get the open design. Saving, a leave that goes through and a close
 * from elsewhere all end the design. The listeners are attached once and ask `openDesign` for the
 * current design each time.
 */
import type { LabelTemplate } from '../../../contract/label-layout';
import { $ } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import {
  beginDesign,
  type Design,
  endDesign,
  followDesign,
  isChanged,
  openDesign,
  redo,
  tellDesigner,
  undo,
} from '../design/design';
import { addObject, layChosen, removeChosen } from '../design/objects';
import { compileForPrint } from '../layout/checks';
import { joinFrames } from '../layout/frames';
import { withLayout } from '../layout/new-template';
import { labelDrawing } from '../layout/pictures';
import type { LabelTemplatesHost } from '../services';
import { startDragging } from './dragging';
import { startKeys } from './keys';
import { forgetProperties, startProperties } from './properties';
import { closeReferencePreview, showReferencePreview } from './reference-preview';
import { showTrueToSize, startStage } from './stage';

const dialog = (): HTMLDialogElement | null => $('#labelDesigner');

/**
 * Both are replaced at each opening, as the listeners outlive a single design; `preview` and
 * `save` read them when pressed.
 */
let host: LabelTemplatesHost | null = null;
let keep: (template: LabelTemplate) => void = () => {};
let isStarted = false;

/** `keepTemplate` fails with a message for the user, and the designer stays open. */
export function openDesigner(
  template: LabelTemplate,
  pageThatPrints: LabelTemplatesHost | null,
  keepTemplate: (template: LabelTemplate) => void,
): void {
  // Followers are registered before the design begins below. A second run would add the listeners
  // for Escape and for closing again.
  if (!isStarted) start();
  isStarted = true;
  host = pageThatPrints;
  keep = keepTemplate;
  const { nameFont: name, priceFont: price, specFont: specification } = template;
  const paper = { width_mm: template.width, height_mm: template.height, margin_mm: template.margin };
  // A template that has no layout of its own starts from a plain one, made from its paper and font
  // sizes.
  const layout = template.design_layout ?? labelDrawing().plainLayout(paper, { name, price, specification });
  forgetProperties();
  const title = $('#labelDesignerTitle');
  if (title) title.textContent = template.name;
  // Shown before the design begins: the stage fits the label to its measured room, and an element
  // that isn't laid out measures 0.
  dialog()?.showModal();
  beginDesign(template, { ...layout, objects: joinFrames(layout.objects) });
  $('#designerStage')?.focus();
}

/** What wasn't saved is gone. */
export function closeDesigner(): void {
  closeReferencePreview();
  dialog()?.close();
  endDesign();
}

/**
 * The answer may come late, so the design is compared again before closing: another may be open by
 * then. If there is no `LumatraDialog`, the answer is undefined and a changed design stays open.
 */
async function leave(design: Design): Promise<void> {
  const isGivenUp =
    !isChanged(design) ||
    (await window.LumatraDialog?.confirm({
      icon: '存',
      title: '模板还没有保存',
      message: '刚才的改动还没有保存，离开后会丢掉。',
      confirmText: '仍要离开',
      cancelText: '继续编辑',
      focusCancel: true,
      isCurrent: () => openDesign() === design,
    }));
  if (isGivenUp && openDesign() === design) closeDesigner();
}

function save({ template, history }: Design): void {
  // Refuses what couldn't be printed.
  compileForPrint(history.present);
  // The compiled copy is discarded; what is kept is the editable layout. An error here or in the
  // check skips the closing and reaches `press`, which shows its message.
  keep(withLayout(template, history.present));
  closeDesigner();
}

/**
 * Results aren't awaited, so an asynchronous action must tell its own errors, as `preview` does.
 */
const actions: Readonly<Record<string, (design: Design) => unknown>> = {
  undo,
  redo,
  save,
  leave,
  remove: removeChosen,
  raise: (design) => layChosen(design, true),
  lower: (design) => layChosen(design, false),
  preview: () => showReferencePreview(host),
  fit: () => showZoom(false),
  trueSize: () => showZoom(true),
};

function showZoom(isTrue: boolean): void {
  $('[data-designer-do="fit"]')?.setAttribute('aria-pressed', String(!isTrue));
  $('[data-designer-do="trueSize"]')?.setAttribute('aria-pressed', String(isTrue));
  showTrueToSize(isTrue);
}

function press({ target }: MouseEvent): void {
  const design = openDesign();
  if (!design || !(target instanceof Element)) return;
  // A press on the icon or the text within a button counts for the button. Beside the buttons both
  // names are undefined, and nothing is done.
  const { designerDo, designerAdd } =
    target.closest<HTMLElement>('[data-designer-do], [data-designer-add]')?.dataset ?? {};
  try {
    if (designerAdd) {
      // The focus below needs the new object to be the chosen one, with its box already on the
      // stage.
      addObject(design, designerAdd);
      // The arrow keys move it at once.
      $(`[data-object="${CSS.escape(design.chosenId)}"]`)?.focus();
    } else actions[designerDo ?? '']?.(design);
  } catch (error) {
    tellDesigner(errorMessage(error));
  }
}

function showHistory({ history }: Design): void {
  const [back, forth] = ['undo', 'redo'].map((name) => $<HTMLButtonElement>(`[data-designer-do="${name}"]`));
  if (back) back.disabled = !history.canUndo;
  if (forth) forth.disabled = !history.canRedo;
}

function start(): void {
  startStage();
  startProperties();
  startDragging();
  startKeys();
  followDesign(showHistory);
  dialog()?.addEventListener('click', press);
  // Not its own event: the browser leaves that out when Escape is pressed again.
  dialog()?.addEventListener('keydown', (event) => {
    const design = openDesign();
    // While text is being composed, Escape belongs to the input method, and while the preview is
    // open, to the preview.
    if (event.key !== 'Escape' || event.isComposing || !design || $('#designerPreview[open]')) return;
    // Otherwise the browser would close the dialog before `leave` can ask.
    event.preventDefault();
    void leave(design);
  });
  // The page closes it, too, when somebody else signs in. By now it may be open again.
  dialog()?.addEventListener('close', ({ target }) => {
    if (target === dialog() && !dialog()?.open) endDesign();
  });
}
