/*
 * Sets up what photo tests need: a page with an open editor around the real panel markup, small
 * picture files, and replies of the photo service. Opening an editor replaces the whole body, so
 * whatever an earlier test left there is gone.
 */
import { vi } from 'vitest';
import type { ProductPhoto } from '../../../contract/editor';
import { provide } from '../../core/services';
import '../../ui/look/base.css';
import panel from './panel.html?raw';

/** For tests: an open editor with nothing but the photo panel, and the details that a new product's photo joins. */
export function openEditor(): HTMLDialogElement {
  document.body.innerHTML = `
    <dialog id="posProductEditor"><form id="posProductEditForm" data-mode="edit">
      <output id="posEditorStatus"></output>${panel.replace('{icon photo}', '')}
    </form></dialog>`;
  const ignore = (): void => {};
  Object.assign(window, {
    VarnoProductEditorDetails: { reset: ignore, captureDraft: () => ignore, enableNewProductControls: ignore },
  });
  provide({ notice: vi.fn(), hasTypedProductInput: () => false });
  const dialog = document.querySelector('dialog') ?? document.createElement('dialog');
  dialog.showModal();
  return dialog;
}

/**
 * Draws nothing, so the picture is a blank canvas of 4 by 3 unless told otherwise. If the browser
 * can't encode it, the file is empty.
 */
export async function pictureFile(width = 4, height = 3, type = 'image/jpeg'): Promise<File> {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const blob = await new Promise<Blob | null>((done) => canvas.toBlob(done, type));
  return new File([blob ?? ''], 'foto.jpg', { type });
}

/**
 * Without an argument the product has no photo yet, which is the state that the upload for new
 * products requires.
 */
export const photoReply = (image = ''): ProductPhoto => ({
  ...{ photo_protocol: 1, available: true, ai_available: false, gid: 7, resource: 'shop', version: 2 },
  ...{ image_revision: 'r1', image },
});
