/*
 * Finds plain panels, both those present at the start and those added later, and hands them to
 * render with a fresh snapshot and the versions read from their text. Without a captured reading a
 * panel stays plain.
 */
import { editorDialog } from '../../core/navigation/product-editor';
import { render, type TimingVersions } from './readable';
import { panelId } from './text-panel';

/** Turns every new panel of reading times into the readable view, before it is painted. */

const versionLine = /诊断版本[：:]\s*([^\s·]+)\s*·\s*应用版本[：:]\s*(\S+)/;

function versionsIn(panel: Element): TimingVersions {
  // It has to be a leaf: the text of its parents holds the other lines too.
  const line = [...panel.querySelectorAll('*')].find(
    (element) => element.children.length === 0 && element.textContent.includes('诊断版本'),
  );
  const [, diagnosticVersion, appVersion] = versionLine.exec(line?.textContent ?? '') ?? [];
  return diagnosticVersion && appVersion ? { diagnosticVersion, appVersion } : {};
}

function upgradeReadTimingPanel(panel: Element): void {
  // render sets this flag, so a panel that is put back isn't rebuilt.
  if (!(panel instanceof HTMLElement) || panel.dataset.readable) return;
  const trace = window.VarnoProductReadTiming?.capture();
  if (trace) render(panel, trace.snapshot(), versionsIn(panel));
}

export function watchReadTimingPanels(): void {
  const upgradeAll = (root: ParentNode): void => {
    for (const panel of root.querySelectorAll(`#${panelId}`)) upgradeReadTimingPanel(panel);
  };
  upgradeAll(document);
  new MutationObserver((changes) => {
    for (const added of changes.flatMap(({ addedNodes }) => [...addedNodes])) {
      if (!(added instanceof Element)) continue;
      // querySelectorAll leaves out its own root, so an added panel is recognised by its id first.
      if (added.id === panelId) upgradeReadTimingPanel(added);
      else upgradeAll(added);
    }
  }).observe(editorDialog() ?? document.body, { childList: true, subtree: true });
}
