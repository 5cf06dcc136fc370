/*
 * Asks the user to accept a picture in a modal dialog that also offers retouching. The file is
 * opened and compressed first; a version handed over by the retouch panel then replaces the
 * preview and becomes what the confirm key answers with. Both keys and the outside events meet in
 * `finish`, which does its work once. Giving up answers null, while a missing file or one of
 * unusable size throws.
 */
import { html, setHtml } from '../../core/dom';
import { compressPicture, isUsableSize, openPicture, retouchQuality, tooLargeFile } from '../pictures';
import { mount } from './panel';

const checkMs = 200;

const markup = html`
  <div class="product-photo-view"><img alt="图片预览"></div>
  <div class="product-photo-retouch"></div>
  <div class="product-photo-actions">
    <button class="key tall" type="button" data-confirm-photo="cancel">取消</button>
    <button class="key main tall" type="button" data-confirm-photo="use">使用图片</button>
  </div>
`;

export async function confirm(
  file: Blob | null | undefined,
  { active }: { active: () => boolean },
): Promise<Blob | null> {
  if (!file || !isUsableSize(file)) throw new Error(tooLargeFile);
  const picture = await openPicture(file);
  // Opening and compressing take time, so the caller is asked after both; a stale request ends in
  // null without a dialog.
  if (!active()) return null;
  const photo = await compressPicture(picture, retouchQuality);
  return active() ? askAbout(photo, active) : null;
}

function askAbout(photo: Blob, active: () => boolean): Promise<Blob | null> {
  const dialog = document.createElement('dialog');
  dialog.className = 'dialog-frame fills-phone product-photo-dialog';
  dialog.ariaLabel = '确认图片';
  setHtml(dialog, markup);
  const preview = dialog.querySelector('img');
  const use = dialog.querySelector<HTMLButtonElement>('[data-confirm-photo="use"]');
  const retouch = dialog.querySelector<HTMLElement>('.product-photo-retouch');
  const open = new AbortController();
  const { signal } = open;
  let current = photo;
  let address = '';
  const show = (chosen: Blob): void => {
    URL.revokeObjectURL(address);
    current = chosen;
    address = URL.createObjectURL(chosen);
    if (preview) preview.src = address;
  };
  show(photo);
  document.body.append(dialog);
  dialog.showModal();
  const endRetouch =
    retouch &&
    mount(retouch, {
      blob: photo,
      product: { barcode: '' },
      // Ends with the dialog, so a late result can't make a new object URL that nobody would
      // revoke.
      active: () => !signal.aborted && active(),
      enhanceEnabled: false,
      onSelect: show,
      // During a turn or crop `current` is still the version before it, so it can't be confirmed.
      onBusy: (isBusy) => use?.toggleAttribute('disabled', isBusy),
    });

  return new Promise((answer) => {
    const finish = (chosen: Blob | null): void => {
      // `dialog.close()` below fires a close event that leads back here; the aborted signal stops
      // that second run.
      if (signal.aborted) return;
      open.abort();
      clearInterval(check);
      endRetouch?.();
      URL.revokeObjectURL(address);
      dialog.close();
      dialog.remove();
      answer(chosen);
    };
    const giveUp = (): void => finish(null);
    // `active` can't announce a change, so it is polled.
    const check = setInterval(() => {
      if (!active()) giveUp();
    }, checkMs);
    use?.addEventListener('click', () => {
      if (active()) finish(current);
    });
    dialog.querySelector('[data-confirm-photo="cancel"]')?.addEventListener('click', giveUp);
    dialog.addEventListener('close', giveUp);
    // These listeners sit outside the dialog and would outlive it without the signal.
    window.addEventListener('pagehide', giveUp, { signal });
    document.addEventListener(
      'visibilitychange',
      () => {
        if (document.hidden) giveUp();
      },
      { signal },
    );
  });
}
