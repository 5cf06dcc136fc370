/*
 * Mounts the profile of one person in a container and returns a function that takes it away again.
 * load reads the record and draw shows it; the drawn parts work through panel, which sends
 * changes, writes the status line and starts new readings. Callers share a reading that is under
 * way, and it is repeated if a change was answered meanwhile. Once life is aborted, late answers
 * draw nothing.
 */
import { type PersonProfileRecord, peoplePaths, profileActions, type ReplacementCheck } from '../../../contract/people';
import { html, setHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { createTeamButton } from '../fields/button';
import type { PersonProfiles } from '../services';
import { createProfileDrawing } from './drawing';
import { isCashierDevice, type ProfilePanel, part } from './panel';
import { replacementText } from './replacement';
import { followTyping } from './unsaved';

const interactive = 'a, button, input, select, textarea, label, summary, [tabindex], [role="button"]';

/** What the server keeps of one person, to read and to change. */
export const mountProfileEditor: PersonProfiles['mount'] = (
  container,
  record,
  request,
  afterChange = () => {},
  onProfile = () => {},
) => {
  // A copy, because draw writes the name from the server into it; the caller's record stays as it
  // was.
  const person = { ...record };
  const path = `${peoplePaths.profiles}/${encodeURIComponent(person.id)}`;
  const life = new AbortController();
  const isLive = (): boolean => !life.signal.aborted;
  let shown: PersonProfileRecord | null = null;
  let loading: Promise<void> | null = null;
  let changes = 0;

  // Whoever sees the card has read the name above.
  const title = part('h4', 'team-profile-title visually-hidden');
  const status = part('p', 'team-profile-status');
  status.setAttribute('role', 'status');
  const area = part('div', 'team-profile-area');
  const unsaved = followTyping(area);

  const panel: ProfilePanel = {
    person,
    unsaved,
    isLive,
    tell(text) {
      if (isLive()) status.textContent = text;
    },
    async ask<Reply>(action: keyof typeof profileActions, body: object): Promise<Reply> {
      const reply = await request<Reply>(path + profileActions[action], body);
      // Counted after the reply, so that readPresent also notices a change sent before its reading
      // began and answered during it. A request that fails isn't counted.
      changes += 1;
      return reply;
    },
    button: (label, action, kind) => createTeamButton(label, () => clearThen(action), panel, kind),
    draw,
    reload: load,
    async afterChange() {
      // Calls the parameter of mountProfileEditor, not itself: a method's own name isn't in scope
      // inside it.
      await afterChange();
    },
  };
  const clearThen = (action: () => unknown): unknown => {
    status.textContent = '';
    return action();
  };

  const loadButton = panel.button('读取资料', ensureLoaded);
  const replacementButton = panel.button('检查能否更换设备', checkReplacement, 'bare');
  replacementButton.hidden = true;
  const drawing = createProfileDrawing(panel, reloadFresh);

  function showTitle(staffNumber: string): void {
    title.textContent = `${person.display_name} · ${staffNumber || '未分配编号'}`;
  }

  function draw(profile: PersonProfileRecord): void {
    if (!isLive()) return;
    shown = profile;
    onProfile(profile);
    // Has to precede showTitle, which takes the name from person.
    person.display_name = profile.display_name;
    showTitle(profile.staff_number);
    replacementButton.hidden = isCashierDevice(person, profile);
    area.replaceChildren(...(profile.enabled ? drawing.draw(profile) : notEnabled(profile)));
    // Must follow replaceChildren: the new fields hold what is stored, and only then can what was
    // typed be put back into them.
    unsaved.restore();
  }

  function notEnabled(profile: PersonProfileRecord): HTMLElement[] {
    drawing.forget();
    const text = '资料管理尚未启用。请由店主明确启用，不自动关联旧人员，不修改营业历史。';
    const parts: HTMLElement[] = [part('p', 'team-profile-note', text)];
    if (profile.can_enable && !record.sharedEnable) {
      const enable = async (): Promise<void> => {
        await request(peoplePaths.enable, { store_id: profile.store_id });
        await load();
      };
      parts.push(panel.button('启用资料管理', enable, 'main'));
    }
    return parts;
  }

  function load(): Promise<void> {
    if (!isLive()) return Promise.resolve();
    // Calls during a reading get the same promise. It is cleared at the end, so that the next call
    // reads anew, also after a failure, which read turns into a message.
    loading ??= read().finally(() => {
      loading = null;
    });
    return loading;
  }

  async function read(): Promise<void> {
    loadButton.hidden = true;
    panel.tell('正在读取资料…');
    // Placeholders appear only before the first profile; later the old drawing stays in view with
    // what was typed.
    if (!shown) setHtml(area, bones);
    try {
      draw(await readPresent());
      panel.tell('');
    } catch (error) {
      if (!isLive()) return;
      if (!shown) area.replaceChildren();
      status.replaceChildren(errorMessage(error) || '资料没有读取，请重试。', ' ', panel.button('重新加载资料', load));
    }
  }

  /** What was asked for before a change knows nothing of it. */
  async function readPresent(): Promise<PersonProfileRecord> {
    const before = changes;
    const profile = await request<PersonProfileRecord>(path);
    // A reading that began with changes at 0 and ended with 1 may be out of date, so it is dropped
    // and repeated.
    return before === changes ? profile : readPresent();
  }

  /** What was typed gives way to what the server has. */
  function reloadFresh(): Promise<void> {
    unsaved.forget();
    return load();
  }

  async function ensureLoaded(): Promise<void> {
    if (!shown) await load();
  }

  async function checkReplacement(): Promise<void> {
    const check = await panel.ask<ReplacementCheck>('replacementCheck', {});
    if (shown) panel.tell(replacementText(check, shown));
  }

  /** The ground of the card, not what lies on it. */
  function reloadFromGround(event: Event): void {
    const { target, defaultPrevented } = event;
    if (defaultPrevented || !(target instanceof Element) || area.contains(target)) return;
    const control = target.closest(interactive);
    // The container has a tabindex and so matches the selector itself; without the comparison a
    // press on the ground would end here and reload nothing.
    if (control && control !== container && container.contains(control)) return;
    event.preventDefault();
    void load();
  }

  const tabIndexBefore = container.getAttribute('tabindex');
  container.tabIndex = 0;
  container.addEventListener('click', reloadFromGround, { signal: life.signal });
  container.addEventListener('keydown', (event) => event.key === 'Enter' && reloadFromGround(event), {
    signal: life.signal,
  });

  showTitle(person.staff_number);
  const editor = part('section', 'team-profile', title, loadButton, replacementButton, status, area);
  container.append(editor);

  const dispose = (): void => {
    // Comes first: it removes both listeners from the container and makes isLive false for answers
    // still under way.
    life.abort();
    if (tabIndexBefore === null) container.removeAttribute('tabindex');
    else container.setAttribute('tabindex', tabIndexBefore);
    drawing.forget();
    unsaved.forget();
    // Empties the fields, so that removed elements still held somewhere keep no personal details.
    for (const control of editor.querySelectorAll('input, select')) if ('value' in control) control.value = '';
    editor.remove();
  };
  return Object.assign(dispose, { ensureLoaded, reload: load });
};

/**
 * May stand below its use, since read runs only after the whole module has been evaluated.
 */
const bones = html`<div class="team-profile-bones" aria-hidden="true">
  <span class="bone"></span><span class="bone"></span><span class="bone"></span></div>`;
