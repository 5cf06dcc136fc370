/** What the customer pays, beside what decides it. */
export function createPaidLine(container: Element, caption: string): HTMLOutputElement {
  const line = document.createElement('label');
  line.className = 'promo-paid';
  const head = document.createElement('span');
  head.textContent = caption;
  const output = document.createElement('output');
  output.ariaLive = 'polite';
  // The caption has to stay right before the output: `createOrderTerms` finds it as the previous
  // sibling to replace its text.
  line.append(head, output);
  container.append(line);
  return output;
}
