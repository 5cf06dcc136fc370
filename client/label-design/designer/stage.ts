/*
 * Shows the open design on the stage and keeps it current. `show` sets the scale first, because
 * the sheet, the boxes and the handles are all placed by the shared `pixelsPerMm`; then come the
 * picture, the boxes, the handles and the status line. It runs for the design's followers, and
 * again when the room is resized, the zoom is switched or fonts have been loaded.
 */
import type { LabelLayout, LabelObject } from '../../../contract/label-layout';
import { $ } from '../../core/dom';
import { chosenObject, type Design, followDesign, openDesign } from '../design/design';
import { isUprightLine, nameOf } from '../design/objects';
import { problemOf } from '../layout/checks';
import { drawSample, labelDrawing } from '../layout/pictures';

/** The label as it will be printed, and over it a box for each object, which can be reached by mouse and by keyboard. */

const cssPixelsPerMm = 96 / 25.4;
/**
 * In CSS pixels, for both sides together.
 */
const whiteAround = 48;

const place = (): HTMLElement | null => $('#designerStage');
const sheet = (): HTMLElement | null => $('#designerSheet');
const boxes = (): HTMLElement | null => $('#designerBoxes');

let isTrueToSize = false;
let pixelsPerMm = cssPixelsPerMm;

/**
 * Changes with the room, the zoom and the label, so read it anew for each conversion.
 */
export const stageScale = (): number => pixelsPerMm;

/**
 * The smaller scale wins, so that the whole label is seen: a room of 648 × 348 pixels and a label
 * of 60 × 40 mm give 600 / 60 = 10 and 300 / 40 = 7.5, hence 7.5. It never falls below 1, so a
 * large label may be larger than a small room. A room without a width gives true size.
 */
function fittingScale({ label }: LabelLayout): number {
  const room = place();
  if (!room?.clientWidth) return cssPixelsPerMm;
  const across = (room.clientWidth - whiteAround) / label.width_mm;
  const down = (room.clientHeight - whiteAround) / label.height_mm;
  return Math.max(1, Math.min(across, down));
}

function size(layout: LabelLayout): void {
  pixelsPerMm = isTrueToSize ? cssPixelsPerMm : fittingScale(layout);
  const { width_mm, height_mm } = layout.label;
  sheet()?.setAttribute('style', `width:${width_mm * pixelsPerMm}px;height:${height_mm * pixelsPerMm}px`);
}

const areaOf = ({ width_mm, height_mm }: LabelObject): number => width_mm * height_mm;

/**
 * Gives the box that is already on the stage, or a new one that `showBoxes` has yet to append.
 */
function boxFor(id: string): HTMLElement {
  const known = boxes()?.querySelector<HTMLElement>(`[data-object="${CSS.escape(id)}"]`);
  if (known) return known;
  const box = document.createElement('button');
  box.type = 'button';
  box.className = 'design-box';
  box.dataset.object = id;
  return box;
}

/** Handles lie beside the boxes, so that none of them is covered by what lies over its object. */
function placeOver(element: HTMLElement, object: LabelObject): void {
  // Position and size are those of the object before it is turned; by default the browser turns an
  // element about its centre.
  const { x_mm, y_mm, width_mm, height_mm, rotation = 0 } = object;
  Object.assign(element.style, {
    left: `${x_mm * pixelsPerMm}px`,
    top: `${y_mm * pixelsPerMm}px`,
    width: `${width_mm * pixelsPerMm}px`,
    height: `${height_mm * pixelsPerMm}px`,
    rotate: `${rotation}deg`,
  });
}

/** Elements stay, and with them the cursor and what the mouse holds. */
function showBoxes({ history, chosenId }: Design, problems: ReadonlyMap<string, string>): void {
  const { objects } = history.present;
  // Largest first, so that areas of 120, 600 and 50 get the z-index 2, 1 and 3. Sorting a copy
  // leaves the order in the layout alone. Equal areas keep that order, and the later object's box
  // lies above.
  const bySize = [...objects].sort((one, other) => areaOf(other) - areaOf(one));
  const elements = objects.map((object) => {
    const box = boxFor(object.id);
    placeOver(box, object);
    // The smallest one under the mouse is meant.
    box.style.zIndex = String(bySize.indexOf(object) + 1);
    box.ariaLabel = nameOf(object);
    box.ariaPressed = String(object.id === chosenId);
    box.classList.toggle('bad', problems.has(object.id));
    return box;
  });
  // The list from `querySelectorAll` is fixed, so removing boxes on the way skips none.
  for (const old of boxes()?.querySelectorAll<HTMLElement>('[data-object]') ?? [])
    if (!elements.includes(old)) old.remove();
  // Appending a box that is already there would move it, and it would lose the focus.
  for (const box of elements) if (!box.isConnected) boxes()?.append(box);
}

/** Lines are longer or shorter, and nothing else. */
function onlyWay(object: LabelObject): string {
  if (object.type === 'line') return 'across';
  return isUprightLine(object) ? 'down' : '';
}

function showHandles(object: LabelObject | null): void {
  const handles = $('#designerHandles');
  if (!handles) return;
  handles.hidden = !object;
  if (!object) return;
  handles.dataset.only = onlyWay(object);
  placeOver(handles, object);
}

function showProblem({ chosenId, history, message }: Design, problems: ReadonlyMap<string, string>): void {
  const line = $('#designerStatus');
  // The chosen object's problem goes first, then the first of any other object, then what is wrong
  // with the layout as a whole. A `message` goes before all of them.
  const found = problems.get(chosenId) ?? [...problems.values()][0] ?? problemOf(history.present);
  if (line) line.textContent = message || found;
}

function show(design: Design): void {
  const layout = design.history.present;
  size(layout);
  const { canvas, problems } = drawSample(layout);
  $('#designerPicture')?.replaceChildren(canvas);
  showBoxes(design, problems);
  showHandles(chosenObject(design));
  showProblem(design, problems);
}

/**
 * Lists of families and weights, as JSON. A list is entered before its fonts are loaded, so that
 * changes made meanwhile don't load it again.
 */
const loaded = new Set<string>();

/** Draws again once a newly chosen font is there. */
async function followFonts(design: Design): Promise<void> {
  const layout = design.history.present;
  const fonts = JSON.stringify(
    layout.objects.map((object) => 'font_family' in object && [object.font_family, object.bold]),
  );
  if (loaded.has(fonts)) return;
  loaded.add(fonts);
  // After a failure the list is forgotten, so that the next change of the design tries again.
  await labelDrawing()
    .loadFonts(layout)
    .catch(() => loaded.delete(fonts));
  if (openDesign() === design) show(design);
}

export function showTrueToSize(isTrue: boolean): void {
  isTrueToSize = isTrue;
  const design = openDesign();
  if (design) show(design);
}

export function startStage(): void {
  followDesign((design) => {
    show(design);
    void followFonts(design);
  });
  const room = place();
  const fit = () => {
    const design = openDesign();
    if (design) show(design);
  };
  // The observer also reports the first size, when the room appears with the dialog.
  if (room) new ResizeObserver(fit).observe(room);
}
