import type { Departments } from '../../../contract/core';
import { page } from './page';
import { readStatus } from './requests';

let partidoSequence = 0;
/** Whose departments stand in the list; empty while none do. */
let partidoLoadedProvincia = '';

export function beginPartidoList(): void {
  partidoLoadedProvincia = '';
}

/** On entering the registration: what was loaded before still serves. */
export function refreshPartidoOptions(): void {
  const provincia = page.provincia.value.trim();
  if (provincia && provincia === partidoLoadedProvincia && page.partido.options.length > 1)
    page.partido.disabled = false;
  else void loadPartidoOptions();
}

/** A list that can't be loaded stays closed: the registration then goes without it. */
export async function loadPartidoOptions(): Promise<void> {
  if (page.mode !== 'register' || page.employeeHandoff) return;
  const provincia = page.provincia.value.trim();
  const epoch = page.authEpoch;
  partidoSequence += 1;
  const sequence = partidoSequence;
  const isCurrent = (): boolean =>
    epoch === page.authEpoch &&
    sequence === partidoSequence &&
    page.mode === 'register' &&
    !page.employeeHandoff &&
    page.provincia.value.trim() === provincia;

  partidoLoadedProvincia = '';
  page.partido.disabled = true;
  showOptions(provincia ? '正在读取县/区…' : '请选择');
  if (!provincia) return;
  try {
    const names = await readDepartments(provincia);
    if (!isCurrent()) return;
    showOptions('请选择', names);
    partidoLoadedProvincia = provincia;
    page.partido.disabled = false;
  } catch {
    if (isCurrent()) showOptions('县/区读取失败，可以不选');
  }
}

/** Straight from the government's address service, which knows nothing of our accounts. */
async function readDepartments(provincia: string): Promise<string[]> {
  // The server knows where it is; without its word the usual address serves.
  await readStatus().catch(() => {});
  const query = `provincia=${encodeURIComponent(provincia)}&campos=nombre&max=200`;
  const response = await fetch(`${page.georefUrl}/api/departamentos?${query}`, { credentials: 'omit' });
  const reply: Partial<Departments> = response.ok ? await response.json() : {};
  if (!Array.isArray(reply.departamentos) || !reply.departamentos.length) throw new Error('no departments');
  return reply.departamentos.map((department) => department?.nombre ?? '');
}

function showOptions(placeholder: string, names: string[] = []): void {
  page.partido.replaceChildren(new Option(placeholder, ''), ...names.map((name) => new Option(name, name)));
}
