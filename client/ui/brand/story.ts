/*
 * Opens the story dialog from its button and closes it by either of its own buttons or by a click
 * beside the card. The dissolve is bound along with these and may take a button's click before
 * closeBrandStory gets it.
 */
import { $, whenParsed } from '../../core/dom';
import { startBrandStoryDissolve } from './dissolve';

function openBrandStory(): void {
  const dialog = $<HTMLDialogElement>('#brandStoryDialog');
  if (dialog && !dialog.open) dialog.showModal();
}

function closeBrandStory(): void {
  const dialog = $<HTMLDialogElement>('#brandStoryDialog');
  if (dialog?.open) dialog.close();
}

/** The product's name in the top bar tells what it means. */
export function startBrandStory(): void {
  whenParsed(() => {
    startBrandStoryDissolve();
    $('#brandStoryButton')?.addEventListener('click', openBrandStory);
    $('#closeBrandStory')?.addEventListener('click', closeBrandStory);
    $('#confirmBrandStory')?.addEventListener('click', closeBrandStory);
    $('#brandStoryDialog')?.addEventListener('click', ({ target, currentTarget }) => {
      // A click on the backdrop has the dialog itself as its target.
      if (target === currentTarget) closeBrandStory();
    });
  });
}
