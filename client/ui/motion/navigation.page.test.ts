/*
 * Checks the pill and the sliding heading together with the real motion mode, in a page with two
 * bars of three tabs. beforeEach brings both bars back to their second tab and finishes the
 * animations. The side is read from the first keyframe of the heading's animation.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { element, nextFrame, pretendHost, slowDownAnimations } from '../page-under-test';
import { startMotionMode } from './mode';
import { startNavigationMotion } from './navigation';
import './navigation.css';

const pill = (): HTMLElement => element('.tabs > [data-varno-nav-highlight]');
const button = (bar: string, index: number): HTMLElement => element(`${bar} > button:nth-of-type(${index})`);
const open = async (bar: string, index: number): Promise<void> => {
  element(`${bar} > .active`).classList.remove('active');
  button(bar, index).classList.add('active');
  await nextFrame();
};
/** From which side the heading comes in. */
const slide = (): string => {
  const effect = element('#shown').getAnimations()[0]?.effect;
  return effect instanceof KeyframeEffect ? String(effect.getKeyframes()[0]?.transform) : 'none';
};

beforeAll(async () => {
  pretendHost('VarnoAndroid/1.0');
  window.VarnoAndroid = { getMotionProfile: () => '{"tier":"standard"}' };
  const buttons = '<button>一</button><button class="active">二</button><button>三</button>';
  // The first heading holds a button, so it must be passed over and #shown taken.
  document.body.innerHTML = `<nav class="tabs">${buttons}</nav><nav class="subtabs">${buttons}</nav><main id="main">
    <section class="tab-panel active"><h2 id="own"><button>?</button></h2><h2 id="shown">标题</h2></section></main>`;
  slowDownAnimations();
  startMotionMode();
  startNavigationMotion();
  await nextFrame();
});
beforeEach(async () => {
  // Has to come first: in a lesser mode the pill would stay hidden while the tabs change.
  window.VarnoMotion?.setPreference('standard');
  await open('.tabs', 2);
  await open('.subtabs', 2);
  for (const animation of document.getAnimations()) animation.finish();
  // Gives the finish events time to arrive, which take the animations off the running list.
  await nextFrame();
});

test('the pill jumps to the open tab, and the first plain heading comes in from that side', async () => {
  await open('.tabs', 3);
  expect(pill().getBoundingClientRect()).toEqual(button('.tabs', 3).getBoundingClientRect());
  // From index 1 to 2 the direction is 1, hence 10 * 1 pixels; from 2 to 0 below it is -1.
  expect(slide()).toBe('translateX(10px)');
  await open('.tabs', 1);
  expect(slide()).toBe('translateX(-10px)');
  expect(element('#own').getAnimations()).toHaveLength(0);
});

test('when two bars change together, the later one decides', async () => {
  // No frame is awaited in between, so both bars are handled together. The tabs answer 1 and the
  // subtabs -1; the subtabs come later in the document and win.
  button('.subtabs', 2).classList.remove('active');
  button('.subtabs', 1).classList.add('active');
  await open('.tabs', 3);
  expect(slide()).toBe('translateX(-10px)');
});

test('a tab that changes its size takes the pill along, and no heading moves', async () => {
  // Inline style isn't among the observed attributes. The resize observer notices the new width,
  // and that path asks for no heading.
  button('.tabs', 1).style.width = '200px';
  await nextFrame();
  expect(pill().getBoundingClientRect()).toEqual(button('.tabs', 2).getBoundingClientRect());
  expect(slide()).toBe('none');
});

test('with less motion there is no pill, and nothing brings it back', async () => {
  window.VarnoMotion?.setPreference('lite');
  // No wait is needed: the change event runs its listeners synchronously.
  expect(pill().hidden).toBe(true);
  window.VarnoExpressiveMotion?.refresh();
  await open('.tabs', 3);
  expect([pill().hidden, slide()]).toEqual([true, 'none']);
  expect(window.VarnoExpressiveMotion?.diagnostics()).toEqual({ navigationGroups: 2, running: 0 });
});
