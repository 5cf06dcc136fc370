/**
 * Reads the layout values that a height animation needs. takeExpansionSnapshot gathers an
 * element's height, look, vertical spacing and the look of its direct children into one record;
 * run.ts compares that record with fresh readings from lookOf, heightOf and spacingOf once the
 * control has acted.
 */
const spacingProperties = [
  'paddingTop',
  'paddingBottom',
  'marginTop',
  'marginBottom',
  'borderTopWidth',
  'borderBottomWidth',
] as const;
type Spacing = Record<(typeof spacingProperties)[number], number>;

interface Look {
  display: string;
  visible: boolean;
  opacity: number;
}

/** How a part of the page looks before its control acts. */
export interface ExpansionSnapshot extends Look {
  el: HTMLElement;
  control: Element;
  height: number;
  spacing: Spacing;
  children: ReadonlyMap<HTMLElement, Look>;
}

export const childrenOf = (element: Element): HTMLElement[] =>
  [...element.children].filter((child) => child instanceof HTMLElement);
export const heightOf = (element: Element): number => element.getBoundingClientRect().height;
/**
 * A computed opacity of 0 also comes back as 1, because 0 is as falsy as NaN.
 */
export const opacityOf = (style: CSSStyleDeclaration): number => Number.parseFloat(style.opacity) || 1;

export function lookOf(element: Element): Look {
  const style = getComputedStyle(element);
  return {
    display: style.display,
    // What a closed details element keeps has a height too, but isn't drawn.
    visible: style.display !== 'none' && heightOf(element) > 0 && element.checkVisibility?.() !== false,
    opacity: opacityOf(style),
  };
}

export function spacingOf(element: Element): Spacing {
  const style = getComputedStyle(element);
  // parseFloat drops the unit, so '12px' gives 12; 'auto' gives NaN and ends up as 0.
  const entries = spacingProperties.map((property) => [property, Number.parseFloat(style[property]) || 0]);
  return Object.fromEntries(entries);
}

/**
 * Null stands for the closed end of the movement and gives '0px' for each property.
 */
export function spacingKeyframe(spacing: Spacing | null): Record<string, string> {
  return Object.fromEntries(spacingProperties.map((property) => [property, `${spacing?.[property] ?? 0}px`]));
}

export function takeExpansionSnapshot(el: HTMLElement, control: Element, height = heightOf(el)): ExpansionSnapshot {
  const children = new Map(childrenOf(el).map((child) => [child, lookOf(child)]));
  return { ...lookOf(el), el, control, height, spacing: spacingOf(el), children };
}
