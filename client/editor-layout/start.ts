import { isAndroidApp } from '../core/host/mode';
import { startCursor } from './cursor/start';
import { startLayout } from './layout/start';
import { startEditorRows } from './phone-rows/start';
import { startPickers } from './pickers/start';
import { installPosProductStatusPicker } from './product-status/picker';

/**
 * The editor as its user has it: how its fields are filled in, where the cursor goes.
 *
 * - `layout/` In which order the parts of the editor stand on this phone
 * - `layout-settings/` Choosing that order
 * - `phone-rows/` What is changed every day comes first
 * - `cells/` Fields that the user has taken off the screen
 * - `cursor/` The field in which products open, and those that Enter passes over
 * - `cursor-choice/` Pointing at the field to start in
 * - `pickers/` Choosing a category or a unit on a phone, by typing a few letters
 * - `product-status/` Is the product sold, and how?
 * - `palette/` A few colours that can be read, for whoever colours his tables
 * - `photos/` The product's photo in the editor
 * - `photos-taking/` Taking it with the camera, or from the gallery
 * - `retouch/` Turning, cropping and improving it before it is used
 * - `photo-view/` Looking at it in large, and looking for one on the web
 * - `read-times/` Why does a product open slowly? Three taps show where the time goes
 * - `read-times-trace/` How that time is measured
 */
export function startEditorLayout(): void {
  startPickers();
  installPosProductStatusPicker();
  if (isAndroidApp()) startEditorRows();
  startCursor();
  startLayout();
}
