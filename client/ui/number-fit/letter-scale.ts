let probe: HTMLElement | null = null;

/**
 * 1.3 where the phone's user wants all letters at 130 %: a size that was read from the page has that in it already, and
 * would get it again when it is written back.
 */
export function letterScale(): number {
  if (!probe?.isConnected) {
    probe = document.createElement('i');
    probe.hidden = true;
    probe.style.fontSize = '100px';
    document.body.append(probe);
  }
  return Number.parseFloat(getComputedStyle(probe).fontSize) / 100 || 1;
}
