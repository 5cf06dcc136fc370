/*
 * Wires the menu, the questions, the sections that appear on scrolling and the mark on the head of
 * the page; the starters share no state. What is open is read back from the DOM, not kept in a
 * variable.
 */
import { $ } from '../../core/dom';

export function startMenu(): void {
  const menu = $('#siteMenu');
  const key = $('.menu-key');
  const show = (isOpen: boolean): void => {
    menu?.classList.toggle('open', isOpen);
    key?.setAttribute('aria-expanded', String(isOpen));
  };
  key?.addEventListener('click', () => {
    show(!menu?.classList.contains('open'));
    // It stands before its key: whoever goes on with Tab would pass it by.
    $('#siteMenu.open a')?.focus();
  });
  menu?.addEventListener('click', () => show(false));
  menu?.addEventListener('keydown', (event) => {
    // Without the check for an open menu, Escape would move the focus to the key although there
    // was nothing to close.
    if (event.key !== 'Escape' || !menu.classList.contains('open')) return;
    show(false);
    key?.focus();
  });
}

/** One answer at a time. */
export function startQuestions(): void {
  const questions = document.querySelectorAll<HTMLDetailsElement>('#faq details');
  for (const question of questions) {
    question.addEventListener('toggle', () => {
      if (!question.open) return;
      // Closing another fires its own toggle event, which ends at the check above because that one
      // is no longer open.
      for (const other of questions) if (other !== question) other.open = false;
    });
  }
}

/** Sections arrive as the visitor comes to them, once. */
export function startReveal(): void {
  const watcher = new IntersectionObserver(
    (entries) => {
      for (const { isIntersecting, target } of entries) {
        if (!isIntersecting) continue;
        target.classList.add('revealed');
        watcher.unobserve(target);
      }
    },
    { threshold: 0.12 },
  );
  for (const section of document.querySelectorAll('[data-reveal]')) watcher.observe(section);
}

export function followScrolling(): void {
  const mark = (): void => {
    $('#top')?.classList.toggle('scrolled', window.scrollY > 10);
  };
  window.addEventListener('scroll', mark, { passive: true });
  // Marked once at the start, as the page may already be scrolled before the first event.
  mark();
}
