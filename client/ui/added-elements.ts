/** From here on a list is searched as a whole, not row by row: five thousand rows come in one record. */
const longList = 20;

/** Elements that a batch of changes has put into the page and that match, each once. */
export function addedElements(records: readonly MutationRecord[], selector: string): Set<HTMLElement> {
  const found = new Set<HTMLElement>();
  for (const { addedNodes, target } of records) {
    if (addedNodes.length > longList && target instanceof Element) searchList(target, addedNodes, selector, found);
    else for (const node of addedNodes) if (node instanceof HTMLElement) searchNode(node, selector, found);
  }
  return found;
}

function searchNode(node: HTMLElement, selector: string, found: Set<HTMLElement>): void {
  if (!node.isConnected) return;
  if (node.matches(selector)) found.add(node);
  for (const element of node.querySelectorAll<HTMLElement>(selector)) found.add(element);
}

function searchList(list: Element, added: NodeList, selector: string, found: Set<HTMLElement>): void {
  if (!list.isConnected) return;
  const matching = list.querySelectorAll<HTMLElement>(selector);
  if (!matching.length) return;
  const { childNodes } = list;
  const isAllNew = childNodes.length === added.length && childNodes[0] === added[0];
  const rows = isAllNew ? null : new Set<Node>(added);
  for (const element of matching) if (!rows || rows.has(childAround(element, list))) found.add(element);
}

function childAround(element: Element, ancestor: Node): Node {
  let child: Node = element;
  while (child.parentNode && child.parentNode !== ancestor) child = child.parentNode;
  return child;
}
