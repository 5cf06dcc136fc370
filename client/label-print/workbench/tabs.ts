import { $ } from '../../core/dom';
import { page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { switchLabelPage } from '../workbench-state/sub-pages';

/** The place that a key leads to from the shown tab. */
function tabForKey(key: string, shown: number, count: number): number | null {
  const places = { ArrowLeft: (shown + count - 1) % count, ArrowRight: (shown + 1) % count, Home: 0, End: count - 1 };
  return places[key as keyof typeof places] ?? null;
}

/** The three sub-pages: one tab is reached by the tab key, the others by arrows. */
export function followTabs(): void {
  const bar = $('#labelPrintSubnav');
  const tabs = [...(bar?.querySelectorAll<HTMLButtonElement>('[data-label-page]') ?? [])];
  for (const tab of tabs) {
    tab.addEventListener('click', () => {
      // What was done on the page before is no news on this one.
      if (!page.busy && !page.statusIsError) setStatus('');
      switchLabelPage(tab.dataset.labelPage ?? '');
    });
  }
  bar?.addEventListener('keydown', (event) => {
    const next = tabForKey(
      event.key,
      tabs.findIndex(({ ariaSelected }) => ariaSelected === 'true'),
      tabs.length,
    );
    if (next === null) return;
    event.preventDefault();
    switchLabelPage(tabs[next]?.dataset.labelPage ?? '', { focus: true });
  });
}
