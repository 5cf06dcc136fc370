/*
 * Lets the user pick a ready-made drawing, or remove the present picture. The buttons in the
 * picker carry the ids; select keeps the chosen one in selectedDefaultAvatar and marks it, and
 * saveDefaultAvatar sends it. Saving and removing both go through change, which on success also
 * drops a cropped photo that was waiting, closes the dialog and has the account loaded again.
 */
import { type DefaultAvatarGroup, defaultAvatarGroups, defaultAvatarId } from '../../../contract/default-avatars';
import { teamPaths } from '../../../contract/team';
import { $, html, type Markup, setHtml } from '../../core/dom';
import type { ApiOptions } from '../../core/requests/options';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { setWorking } from '../../ui/working-button';
import { dropPreparedAvatar, showChangedAvatar } from './saving';

/** Drawings for whoever has no photo at hand. */

let selectedDefaultAvatar = '';

const dialog = (): HTMLDialogElement | null => $<HTMLDialogElement>('#defaultAvatarDialog');
const picker = (): HTMLElement | null => $('#defaultAvatars');
const saveButton = (): HTMLButtonElement | null => $<HTMLButtonElement>('#saveDefaultAvatar');
/**
 * Read from the page each time, since drawings that fail to load are taken out of it.
 */
const options = (): HTMLButtonElement[] => [
  ...(picker()?.querySelectorAll<HTMLButtonElement>('[data-avatar-id]') ?? []),
];

function groupMarkup(group: DefaultAvatarGroup): Markup {
  return html`<section><h3>${group.title}</h3><div>${group.ids.map((number) => {
    const id = defaultAvatarId(group, number);
    return html`<button type="button" data-avatar-id="${id}" aria-label="${group.label} ${number}" aria-pressed="false"><img src="${teamPaths.avatars}${id}" width="56" height="56" alt=""></button>`;
  })}</div></section>`;
}

/**
 * Builds the picker at the first opening and keeps it for later ones. If every drawing has failed
 * and been removed, the next opening builds it again and so asks for the images anew.
 */
function renderDefaultAvatarPicker(): void {
  // Without a network none of them stayed.
  if (options().length > 0) return;
  setHtml(
    picker(),
    html`${defaultAvatarGroups.map(groupMarkup)}<p class="note">头像图片没有加载出来，请检查网络后重新打开。</p>`,
  );
  for (const option of options()) {
    const image = option.querySelector('img');
    // An image's error event doesn't bubble, so each image needs a listener of its own.
    image?.addEventListener('error', () => option.remove(), { once: true });
    // The image may have failed before the listener was added; then it is complete but has no
    // width.
    if (image?.complete && image.naturalWidth === 0) option.remove();
  }
}

/**
 * An empty id matches no drawing: it clears the marks and disables the save button.
 */
function select(id: string): void {
  selectedDefaultAvatar = id;
  for (const option of options()) {
    const isSelected = option.dataset.avatarId === id;
    option.classList.toggle('selected', isSelected);
    option.setAttribute('aria-pressed', String(isSelected));
  }
  const save = saveButton();
  if (save) save.disabled = !id;
}

function openDefaultAvatars(): void {
  renderDefaultAvatarPicker();
  // Comes after the rendering, so that the buttons exist. Each opening starts without a choice,
  // even if the last one was closed with a drawing marked.
  select('');
  dialog()?.showModal();
}

function chooseDefaultAvatar({ target }: Event): void {
  // A press usually lands on the image inside the button, hence closest. One between the buttons
  // finds nothing and leaves the choice as it is.
  const option = target instanceof Element && target.closest<HTMLElement>('[data-avatar-id]');
  if (option) select(option.dataset.avatarId ?? '');
}

function closeDefaultAvatarDialog(): void {
  if (dialog()?.open) dialog()?.close();
}

/** Answers whether it worked. */
async function change(path: string, request: ApiOptions, message: string): Promise<boolean> {
  // After a failure the dialog stays open and a cropped photo stays ready, so the user can try
  // again.
  try {
    await services.api(path, request);
  } catch (error) {
    showFailure(error);
    return false;
  }
  dropPreparedAvatar();
  closeDefaultAvatarDialog();
  showChangedAvatar(message);
  return true;
}

async function saveDefaultAvatar(): Promise<void> {
  if (!selectedDefaultAvatar) return;
  const button = saveButton();
  const request = { method: 'POST', json: { avatar_id: selectedDefaultAvatar } };
  setWorking(button, true);
  const isSaved = await change(teamPaths.defaultAvatar, request, '头像已更换');
  setWorking(button, false);
  // Set after setWorking so that this value is the one that stays: disabled once saved, enabled
  // for another try after a failure.
  if (button) button.disabled = isSaved;
}

async function removeAvatar(): Promise<void> {
  const button = $<HTMLButtonElement>('#removeProfileAvatar');
  setWorking(button, true);
  await change(teamPaths.avatar, { method: 'DELETE' }, '已恢复字母头像');
  setWorking(button, false);
}

export function bindDefaultAvatars(): void {
  $('#openDefaultAvatars')?.addEventListener('click', openDefaultAvatars);
  picker()?.addEventListener('click', chooseDefaultAvatar);
  saveButton()?.addEventListener('click', () => void saveDefaultAvatar());
  $('#removeProfileAvatar')?.addEventListener('click', () => void removeAvatar());
  for (const button of document.querySelectorAll('[data-close-default-avatars]'))
    button.addEventListener('click', closeDefaultAvatarDialog);
  // Escape is led through the same closing as the buttons.
  dialog()?.addEventListener('cancel', (event) => {
    event.preventDefault();
    closeDefaultAvatarDialog();
  });
}
