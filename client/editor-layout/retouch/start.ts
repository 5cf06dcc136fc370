import { confirm } from './confirm';
import { mount } from './panel';

/** A photo is turned, cropped or improved before its product gets it. */
export function start(): void {
  window.VarnoPhotoRetouch = { mount, confirm };
}
