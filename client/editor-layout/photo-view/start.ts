import { startPhotoSearch } from './search';
import { startPhotoZoom } from './zoom';

/** The product's photo in large, and the way to one on the web. */
export function start(): void {
  startPhotoZoom();
  startPhotoSearch();
}
