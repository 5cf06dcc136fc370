interface Collapsible {
  header: HTMLElement;
  body: HTMLElement;
  /** What opens, for who can't see it. */
  label: string;
  /** Where in the header the toggle stands. */
  place: Element;
  onExpand?(): void;
}

const otherControls = 'button, a, input, select, textarea, summary, [role="button"]';

/** Closes a card of the phone's settings and lets a tap anywhere on its header open it; so does the answered function. */
export function makeStorageCollapsible({ header, body, label, place, onExpand }: Collapsible): () => void {
  const toggle = document.createElement('button');
  toggle.type = 'button';
  toggle.className = 'storage-toggle';
  toggle.setAttribute('aria-controls', body.id);
  const showState = (): void => {
    toggle.setAttribute('aria-expanded', String(!body.hidden));
    toggle.ariaLabel = `${body.hidden ? '展开' : '收起'}${label}`;
  };
  body.hidden = true;
  showState();
  place.append(toggle);
  header.classList.add('storage-collapsible-header');
  body.classList.add('storage-collapsible-body');
  // So the movement of the phone's cards finds the toggle, wherever the header is tapped
  header.dataset.expandHead = '';
  header.addEventListener('click', ({ target }) => {
    const control = target instanceof Element ? target.closest(otherControls) : null;
    if (control && control !== toggle && header.contains(control)) return;
    turn();
  });
  return () => {
    if (body.hidden) turn();
  };

  function turn(): void {
    body.hidden = !body.hidden;
    showState();
    if (!body.hidden) onExpand?.();
  }
}
