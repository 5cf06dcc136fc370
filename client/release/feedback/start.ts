/*
 * Puts the feedback card on the page and offers `mount` on `window` for other containers. The
 * settings page gets its card once its markup is there, and from then on changes of the profile
 * pane make the card check whose draft it holds.
 */
import { $ } from '../../core/dom';
import { withMarkup } from '../../core/later-markup';
import { followPage } from '../../ui/page-observer';
import type { FeedbackOptions, MountedFeedback } from '../services';
import { FeedbackCard } from './card';

const profilePane = '[data-settings-pane="profile"]';

export function startFeedback(signal?: AbortSignal): void {
  // Set at once, without waiting for the settings markup, since `mount` needs nothing but the
  // container it is given.
  window.VarnoAccountFeedback = { mount };
  withMarkup('settings', () => mountInProfile(signal));
}

function mount(container: Element, options: FeedbackOptions = {}): MountedFeedback {
  const feedback = new FeedbackCard(options);
  container.append(feedback.card);
  return { card: feedback.card, clear: () => feedback.clear(), checkScope: () => feedback.checkScope() };
}

/** At the end of what concerns the account, in the column where one signs out. */
function mountInProfile(signal: AbortSignal | undefined): void {
  const column = $(`${profilePane} #accountLogoutButton`)?.closest('.settings-column');
  // Without the column there is no place for the card, and an element with this id means that one
  // is already there.
  if (!column || $('#accountFeedbackCard')) return;
  const host = document.createElement('div');
  host.className = 'account-feedback-host';
  column.append(host);
  const { clear, checkScope } = mount(host);
  // The profile is drawn anew for another account.
  followPage(
    (changes) => {
      // Two signs count: changes around the pane, and a changed `hidden` or `aria-hidden` on the
      // pane or on something inside it, as `closest` begins with the element itself.
      const shown = [...changes.withAttribute(['hidden', 'aria-hidden'])];
      if (changes.around(profilePane).size || shown.some((element) => element.closest(profilePane))) checkScope();
    },
    ['hidden', 'aria-hidden'],
    signal,
  );
  // `pagehide` also fires when the browser keeps the page for the back button, so a page that
  // returns has been through `clear` too.
  window.addEventListener('pagehide', clear, { signal });
}
