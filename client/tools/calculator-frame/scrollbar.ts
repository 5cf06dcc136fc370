/*
 * Builds a scrollbar out of two elements and keeps it in step with a scroller, in either
 * direction. The scroller's own position is the only truth: keys, taps and pulls all go through
 * scrollTo, which sets it and then has update draw the thumb from it. Whoever creates the bar has
 * to put its element in the page and call update when the scroller moves or its sizes change, as
 * nothing here listens to the scroller.
 */
import { positionAt, type ThumbMeasures, thumbMeasures } from './thumb';

/**
 * The names of DOM properties, styles and keys for each direction, so that the code below is
 * written once for both.
 */
const directions = {
  horizontal: {
    className: 'android-calculator-scrollbar',
    label: '计算表格左右滚动',
    leastThumb: 24,
    position: 'scrollLeft',
    content: 'scrollWidth',
    visible: 'clientWidth',
    side: 'left',
    length: 'width',
    coordinate: 'clientX',
    translate: 'translateX',
    back: 'ArrowLeft',
    forward: 'ArrowRight',
    // A fifth of what is seen: 78 for a width of 390, and 24 for widths under 120.
    step: (visible: number) => Math.max(24, visible / 5),
  },
  vertical: {
    className: 'android-calculator-vertical-scrollbar',
    label: '计算表格上下滚动',
    leastThumb: 28,
    position: 'scrollTop',
    content: 'scrollHeight',
    visible: 'clientHeight',
    side: 'top',
    length: 'height',
    coordinate: 'clientY',
    translate: 'translateY',
    back: 'ArrowUp',
    forward: 'ArrowDown',
    step: () => 48,
  },
} as const;

interface Scrollbar {
  element: HTMLElement;
  /** Shows where the scroller stands; false when it has nowhere to go. */
  update(): boolean;
}

/** The phone's own scrollbars come and go; this one stays, and can be pulled, tapped and moved with keys. */
export function scrollbarFor(scroller: HTMLElement, direction: keyof typeof directions): Scrollbar {
  const along = directions[direction];
  const bar = document.createElement('div');
  const thumb = document.createElement('div');
  let drag: { pointer: number; coordinate: number; position: number } | null = null;

  bar.className = along.className;
  bar.hidden = true;
  bar.tabIndex = 0;
  bar.role = 'scrollbar';
  bar.ariaOrientation = direction;
  bar.ariaLabel = along.label;
  bar.ariaValueMin = '0';
  bar.setAttribute('aria-controls', scroller.id);
  thumb.ariaHidden = 'true';
  bar.append(thumb);

  // Measured anew at each use, since table, window and bar can change size between two events,
  // even during a pull.
  const measures = (): ThumbMeasures =>
    thumbMeasures(bar[along.visible], scroller[along.visible], scroller[along.content], along.leastThumb);

  function update(): boolean {
    const visible = scroller[along.visible];
    const range = Math.max(0, scroller[along.content] - visible);
    // A range under 2 pixels doesn't count as somewhere to go.
    const isNeeded = range >= 2 && visible > 0;
    // Before it is measured: what is hidden has no length.
    if (bar.hidden === isNeeded) bar.hidden = !isNeeded;
    const { size, travel } = measures();
    const position = isNeeded ? Math.min(range, Math.max(0, scroller[along.position])) : 0;
    const part = range ? position / range : 0;
    thumb.style[along.length] = `${size}px`;
    // A bar and view of 390 with content of 1200 give a range of 810, a thumb of 126.75 and a
    // travel of 263.25. Scrolled to 405, half the range, the thumb moves by 131.625px.
    thumb.style.transform = `${along.translate}(${part * travel}px)`;
    bar.ariaValueMax = String(isNeeded ? range : 0);
    bar.ariaValueNow = String(Math.round(position));
    bar.ariaValueText = isNeeded ? `已滚动 ${Math.round(part * 100)}%` : '无需滚动';
    return isNeeded;
  }

  function scrollTo(position: number): void {
    scroller[along.position] = Math.min(measures().range, Math.max(0, position));
    update();
  }

  bar.addEventListener('keydown', (event) => {
    const visible = scroller[along.visible];
    const position = scroller[along.position];
    const targets: Record<string, number> = {
      [along.back]: position - along.step(visible),
      [along.forward]: position + along.step(visible),
      PageUp: position - visible * 0.8,
      PageDown: position + visible * 0.8,
      Home: 0,
      End: measures().range,
    };
    const target = targets[event.key];
    // Compared with undefined because Home has the target 0. Other keys keep what the browser does
    // with them.
    if (target === undefined) return;
    event.preventDefault();
    scrollTo(target);
  });

  bar.addEventListener('pointerdown', (event) => {
    if (event.button !== 0) return;
    event.preventDefault();
    bar.focus({ preventScroll: true });
    const now = measures();
    const coordinate = event[along.coordinate];
    if (event.target !== thumb) {
      // A press beside the thumb brings the thumb's middle under the finger, hence half its size
      // is taken off.
      scrollTo(positionAt(coordinate - bar.getBoundingClientRect()[along.side] - now.size / 2, now));
    }
    // The position is read after that jump, so a pull that follows goes on from there.
    drag = { pointer: event.pointerId, coordinate, position: scroller[along.position] };
    // Moves keep coming to the bar when the finger leaves its narrow strip.
    bar.setPointerCapture(event.pointerId);
  });
  bar.addEventListener('pointermove', (event) => {
    if (drag?.pointer !== event.pointerId) return;
    event.preventDefault();
    const now = measures();
    // positionAt turns negative offsets into 0, so it gets the bare distance and the sign is put
    // back afterwards. With a range of 810 and a travel of 263.25, a pull of 50 scrolls by about
    // 154.
    const moved = positionAt(Math.abs(event[along.coordinate] - drag.coordinate), now);
    scrollTo(drag.position + Math.sign(event[along.coordinate] - drag.coordinate) * moved);
  });
  for (const end of ['pointerup', 'pointercancel', 'lostpointercapture'] as const) {
    bar.addEventListener(end, ({ pointerId }) => {
      if (drag?.pointer === pointerId) drag = null;
    });
  }
  return { element: bar, update };
}
