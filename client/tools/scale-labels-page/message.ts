import { $ } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';

/** The line below the page's heading; an empty text takes it away. */
export function showScaleMessage(text: string, isError = false): void {
  const line = $('#scaleMessage');
  if (!line) return;
  line.textContent = text;
  line.hidden = !text;
  // The scanner takes its own messages away with it
  line.classList.remove('hidden');
  line.classList.toggle('error', isError);
}

export const showScaleFailure = (error: unknown): void => showScaleMessage(errorMessage(error), true);
