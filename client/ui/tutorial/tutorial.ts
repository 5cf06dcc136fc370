import { $ } from '../../core/dom';

/** The manual in the settings: eight pages, one of them on screen. */
export function startTutorial(): void {
  for (const button of categoryButtons()) button.addEventListener('click', () => select(button));

  let wasOpened = false;
  window.VarnoTutorial = {
    activatePage() {
      // Whoever tries a step in the shop and comes back reads on where he was.
      if (!wasOpened) select($('[data-tutorial-category="install"]'));
      wasOpened = true;
      $('.tutorial-head')?.scrollIntoView({ block: 'start', behavior: 'instant' });
    },
    // There is no tour through the program.
    maybeStart: () => false,
    openGuide: () => false,
  };
}

const categoryButtons = (): NodeListOf<HTMLElement> => document.querySelectorAll('[data-tutorial-category]');

function select(chosen: HTMLElement | null): void {
  for (const button of categoryButtons()) {
    button.classList.toggle('active', button === chosen);
    button.setAttribute('aria-pressed', String(button === chosen));
  }
  for (const page of document.querySelectorAll<HTMLElement>('[data-tutorial-panel]')) {
    page.classList.toggle('active', page.dataset.tutorialPanel === chosen?.dataset.tutorialCategory);
  }
}
