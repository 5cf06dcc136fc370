/*
 * Fills a container with keys to turn or crop a photo and to switch between the original and the
 * server's version. Turns and crops go through `change`, which locks the keys and admits one at a
 * time; the two toggles go through `choose`. Both lead to `select`, which sets `current` and tells
 * the owner. The server's work runs alongside and takes over by itself only while `hasChosen` is
 * false.
 */
import { html, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { openPicture } from '../pictures';
import type { PhotoRetouchOptions } from '../services';
import { type Crop, openCrop } from './crop';
import { enhancePhoto } from './enhancement';
import { turnPhoto } from './turn';

type Version = 'original' | 'enhanced' | 'cropped' | 'rotated';

interface Panel extends PhotoRetouchOptions {
  container: HTMLElement;
  /** Ends the panel and what it has asked of the server. */
  end: AbortController;
  /** The version chosen last: it is the one that is turned and cropped. */
  current: Blob;
  /**
   * Null until the server's version has arrived; `choose` ignores it until then.
   */
  enhanced: Blob | null;
  /** From then on a photo that the server has improved is only offered. */
  hasChosen: boolean;
  isBusy: boolean;
  /**
   * Kept for `endPanel`: the crop dialog hangs on the body, so emptying the container wouldn't
   * remove it.
   */
  crop: Crop | null;
}

const enhancedKey = html`
  <button class="key toggle" type="button" data-retouch="enhanced" aria-pressed="false" hidden>AI 增强</button>
`;

const markupFor = (canBeEnhanced: boolean) => html`
  <p class="note" role="status"></p>
  <div class="product-photo-tools">
    <button class="key" type="button" data-retouch="rotate">${rawHtml(icon('refresh'))}旋转</button>
    <button class="key" type="button" data-retouch="crop">裁剪</button>
    <button class="key toggle" type="button" data-retouch="original" aria-pressed="true">原图</button>
    ${canBeEnhanced && enhancedKey}
  </div>
`;

/** Lets the user turn and crop a photo, and choose between it and what the server has made of it. */
export function mount(container: HTMLElement, options: PhotoRetouchOptions): () => void {
  const { blob: original, enhanceEnabled = true } = options;
  const panel: Panel = {
    ...options,
    ...{ container, end: new AbortController(), current: original, enhanced: null, crop: null },
    ...{ hasChosen: false, isBusy: false },
  };
  setHtml(container, markupFor(enhanceEnabled));
  const actions: Record<string, () => unknown> = {
    // Starts from the current version, so two turns add up to 180 degrees.
    rotate: () => change(panel, 'rotated', '旋转没有成功，已保留原照片', () => turnPhoto(panel.current)),
    crop: () => change(panel, 'cropped', '无法打开裁剪，已保留原照片', () => cropCurrent(panel)),
    original: () => choose(panel, original, 'original'),
    enhanced: () => choose(panel, panel.enhanced, 'enhanced'),
  };
  for (const key of keysOf(panel)) key.addEventListener('click', () => void actions[key.dataset.retouch ?? '']?.());
  // Not awaited, so the keys work meanwhile; failures are caught inside and shown as status.
  if (enhanceEnabled) void letServerEnhance(panel);
  else say(panel, '照片已自动压缩，确认后保存');
  return () => endPanel(panel);
}

const keysOf = ({ container }: Panel): NodeListOf<HTMLButtonElement> => container.querySelectorAll('button');
const isActive = ({ end, active }: Panel): boolean => !end.signal.aborted && active();

function say(panel: Panel, text: string): void {
  const status = panel.container.querySelector('p');
  if (status && isActive(panel)) status.textContent = text;
}

function select(panel: Panel, photo: Blob, version: Version): void {
  if (!isActive(panel)) return;
  panel.current = photo;
  panel.onSelect(photo);
  for (const key of keysOf(panel)) {
    // A turned or cropped version matches neither toggle, so both then show as not pressed.
    if (key.hasAttribute('aria-pressed')) key.ariaPressed = String(key.dataset.retouch === version);
  }
}

function choose(panel: Panel, photo: Blob | null, version: Version): void {
  if (!photo || panel.isBusy) return;
  panel.hasChosen = true;
  select(panel, photo, version);
}

/** One change at a time; whoever holds the panel hears of it. */
async function change(
  panel: Panel,
  version: Version,
  failure: string,
  make: () => Promise<Blob | null>,
): Promise<void> {
  if (!isActive(panel) || panel.isBusy) return;
  setBusy(panel, true);
  // Set before the work starts, so an improved photo arriving meanwhile can't replace the one
  // being changed. It stays set when a crop is cancelled.
  panel.hasChosen = true;
  try {
    const photo = await make();
    if (photo) select(panel, photo, version);
  } catch {
    // The photo in use stays; the cause would tell the user nothing.
    say(panel, failure);
  }
  if (isActive(panel)) setBusy(panel, false);
}

function setBusy(panel: Panel, isBusy: boolean): void {
  panel.isBusy = isBusy;
  for (const key of keysOf(panel)) key.disabled = isBusy;
  panel.onBusy?.(isBusy);
}

async function cropCurrent(panel: Panel): Promise<Blob | null> {
  const picture = await openPicture(panel.current);
  // The panel may have ended while the picture opened; a dialog opened now would be missed by
  // `endPanel`.
  if (!isActive(panel)) return null;
  panel.crop = openCrop(picture, () => isActive(panel));
  return panel.crop.result;
}

async function letServerEnhance(panel: Panel): Promise<void> {
  say(panel, 'AI 正在增强照片，可以先裁剪或直接使用');
  try {
    // The server gets the photo as it was handed in, without turns or crops made since.
    const enhanced = await enhancePhoto(panel.product.barcode, panel.blob, panel.end.signal);
    if (!isActive(panel)) return;
    panel.enhanced = enhanced;
    panel.container.querySelector('[data-retouch="enhanced"]')?.removeAttribute('hidden');
    say(panel, 'AI 增强已完成，可以和原图切换比较');
    if (!panel.hasChosen) select(panel, enhanced, 'enhanced');
  } catch (error) {
    say(panel, error instanceof Error ? error.message : String(error));
  }
}

function endPanel(panel: Panel): void {
  if (panel.end.signal.aborted) return;
  // Comes before the crop's end: that settles the waiting `change` with null, which must find the
  // panel inactive and leave its keys alone.
  panel.end.abort();
  panel.crop?.end();
  // `change` no longer reports the end of its work after the abort, so the owner's own key is
  // released here.
  panel.onBusy?.(false);
  panel.container.replaceChildren();
}
