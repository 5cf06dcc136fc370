/*
 * Lays a layer of small dots over a tab and takes it away when its animation ends. Where the
 * browser lacks the CSS for it, on a phone or with reduced motion, nothing is added.
 */
import { fullMotionAllowed } from '../../ui/motion/preference';
import { isPhoneLayout } from '../../ui/phone-layout';

const dots = 33;
const canFollowEdge =
  CSS.supports('offset-path', 'rect(0 100% 100% 0)') && CSS.supports('color', 'color-mix(in srgb, red, blue)');

/** Two trails of dots run round the kind that was just chosen, once, from opposite corners. It only pleases. */
export function runRound(tab: HTMLElement): void {
  if (!canFollowEdge || isPhoneLayout() || !fullMotionAllowed()) return;
  const edge = document.createElement('span');
  edge.className = 'promotion-edge-layer';
  edge.ariaHidden = 'true';
  // Half the way round apart.
  for (const phase of [0, 50]) {
    for (let place = 0; place < dots; place += 1) {
      const dot = document.createElement('i');
      const last = dots - 1;
      // Each trail grows towards its head: the first dot lies 32px behind, 1px wide at 0%, the
      // last at the phase itself, 4px wide at 96%.
      dot.style.setProperty('--from', `calc(${phase}% - ${last - place}px)`);
      dot.style.setProperty('--size', `${1 + (3 * place) / last}px`);
      dot.style.setProperty('--strength', `${(96 * place) / last}%`);
      edge.append(dot);
    }
  }
  // The event bubbles, so the first animation to end removes the whole layer.
  edge.addEventListener('animationend', () => edge.remove(), { once: true });
  tab.append(edge);
}
