let channel: MessageChannel | undefined;
const waiting: (() => void)[] = [];

/** Lets the page draw and answer its user before long work goes on. A timer would keep the work waiting each time. */
export function nextTurn(): Promise<void> {
  channel ??= openChannel();
  channel.port2.postMessage(null);
  return new Promise((resolve) => waiting.push(resolve));
}

function openChannel(): MessageChannel {
  const opened = new MessageChannel();
  opened.port1.onmessage = () => waiting.shift()?.();
  return opened;
}
