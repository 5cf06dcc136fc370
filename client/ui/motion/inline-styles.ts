interface Pinned {
  element: HTMLElement;
  property: string;
  before: string;
  priority: string;
  value: string;
}

/**
 * Inline styles that hold elements for the length of a movement and then leave no trace. What the elements' own code
 * changes meanwhile stays as it made it. Name single properties: a shorthand would lose parts of what was there.
 */
export class InlineStyles {
  #pinned: Pinned[] = [];

  pin(element: HTMLElement, styles: Record<string, string>): void {
    const { style } = element;
    for (const [property, wanted] of Object.entries(styles)) {
      const before = style.getPropertyValue(property);
      const priority = style.getPropertyPriority(property);
      style.setProperty(property, wanted, 'important');
      // as the browser writes it, to tell it from a later change
      this.#pinned.push({ element, property, before, priority, value: style.getPropertyValue(property) });
    }
  }

  restore(): void {
    for (const { element, property, before, priority, value } of this.#pinned.reverse()) {
      const { style } = element;
      if (style.getPropertyValue(property) !== value || style.getPropertyPriority(property) !== 'important') continue;
      if (before) style.setProperty(property, before, priority);
      else style.removeProperty(property);
      if (element.getAttribute('style') === '') element.removeAttribute('style');
    }
    this.#pinned = [];
  }
}
