import { type ScrollRail, scrollRail } from './scroll-rail';

/** What all menus of the phone's editor have around their rows: a heading with a way out, and a rail to scroll by. */

export interface MenuFrame {
  header: HTMLElement;
  list: HTMLElement;
  searchRow: HTMLElement | null;
  rail: ScrollRail;
}

function heading(title: string, close: () => void): HTMLElement {
  const header = document.createElement('header');
  const text = document.createElement('b');
  text.textContent = title;
  const cancel = document.createElement('button');
  Object.assign(cancel, { type: 'button', className: 'key bare', textContent: '取消' });
  cancel.ariaLabel = `收起${title.replace('选择', '')}列表`;
  // The field keeps the cursor, and with it the phone its keyboard.
  cancel.addEventListener('pointerdown', (event) => event.preventDefault());
  cancel.addEventListener('mousedown', (event) => event.preventDefault());
  cancel.addEventListener('click', close);
  header.append(text, cancel);
  return header;
}

function listOf(menu: HTMLElement): HTMLElement {
  const list = document.createElement('div');
  list.append(...menu.childNodes);
  return list;
}

function rowFor(search: HTMLElement | null): HTMLElement | null {
  if (!search) return null;
  const row = document.createElement('div');
  row.className = 'editor-menu-search';
  row.append(search);
  return row;
}

/** Without a list of its own, everything in the menu becomes the list. */
export function buildFrame(menu: HTMLElement, own: HTMLElement | null, title: string, close: () => void): MenuFrame {
  const search = menu.querySelector<HTMLInputElement>('input');
  const isSearchShown = search?.checkVisibility() === true;
  const searchRow = rowFor(isSearchShown ? search : null);
  const list = own ?? listOf(menu);
  list.classList.add('editor-menu-list');
  list.role = 'listbox';
  list.ariaLabel = title;
  const rail = scrollRail(list);
  const body = document.createElement('div');
  body.className = 'editor-menu-body';
  body.append(list, rail.rail);
  const header = heading(title, close);
  menu.replaceChildren(...[header, searchRow, body, isSearchShown ? null : search].filter((part) => part !== null));
  menu.classList.add('menu', 'editor-menu');
  menu.role = 'group';
  return { header, list, searchRow, rail };
}
