/*
 * Publishes the people list on window and keeps one workspace per container. Mounting again reuses
 * the workspace if it belongs to the given options, else the old one is disposed of before a new
 * one is made.
 */
import { html, setHtml } from '../../core/dom';
import type { PeopleListOptions, TeamPeople } from '../services';
import { PeopleWorkspace } from './workspace';

const notReady = '当前门店尚未就绪';
const refused = '人员资料的查看权限或所在门店已变化，请刷新后再看。';

/**
 * Held weakly, so a container that is dropped from the page doesn't stay in memory because of its
 * entry here.
 */
const workspaces = new WeakMap<HTMLElement, PeopleWorkspace>();

function mount(container: HTMLElement, options: PeopleListOptions): Promise<void> {
  const present = workspaces.get(container);
  if (present?.belongsTo(options)) {
    // The new options must be in place before the reload that follows.
    present.update(options);
    return present.reload(options);
  }
  dispose(container);
  const workspace = new PeopleWorkspace(container, options, () => {
    // Disposing empties the container, so the refusal has to be written after it.
    dispose(container);
    setHtml(container, html`<p class="note" role="status">${refused}</p>`);
  });
  workspaces.set(container, workspace);
  return workspace.reload(options);
}

function dispose(container: HTMLElement): void {
  workspaces.get(container)?.dispose();
  workspaces.delete(container);
  container.replaceChildren();
}

/** Whatever else shows people there can still be searched. */
function lockControls(container: HTMLElement): void {
  const controls = container.querySelectorAll<HTMLButtonElement | HTMLInputElement | HTMLSelectElement>(
    'button, input, select, textarea',
  );
  for (const control of controls) if (!control.closest('.team-people-filters')) control.disabled = true;
}

export function publishTeamPeople(): void {
  window.VarnoTeamPeople = Object.freeze<TeamPeople>({
    mount,
    // The spread comes first so that the draft's own values win: its api rejects each request, as
    // no store is ready yet.
    mountDraft: (container, options) =>
      mount(container, { ...options, storeId: '', draftOnly: true, api: () => Promise.reject(new Error(notReady)) }),
    dispose,
    setChecking(container, isChecking) {
      const workspace = workspaces.get(container);
      if (workspace) workspace.setChecking(isChecking);
      else if (isChecking) lockControls(container);
    },
    openCreator: (container) => workspaces.get(container)?.openCreator(),
  });
}
