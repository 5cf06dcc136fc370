/** The input at the other end of the range that this one belongs to. */
export interface RangePeer {
  readonly input: HTMLInputElement;
  /** The asking input is the start of the range. */
  readonly isEnd: boolean;
}

const pairedNames = [
  ['valid_from', 'valid_to'],
  ['start_at', 'end_at'],
  ['transaction_start_date', 'transaction_end_date'],
  ['starts_on', 'ends_on'],
  ['starts_at', 'ends_at'],
] as const;

/** None for an input whose screen moves the other end along: it can be set to any day. */
export function rangePeer(input: HTMLInputElement): RangePeer | null {
  if ('dateMovesPeer' in input.dataset) return null;
  return peerById(input) ?? peerByName(input);
}

function peerById({ id, type }: HTMLInputElement): RangePeer | null {
  const [, stem, end, rest = ''] = /^(.*)(Start|End)(At|Date|Time)?$/.exec(id) ?? [];
  if (stem === undefined) return null;
  const isEnd = end === 'Start';
  const peer = document.getElementById(`${stem}${isEnd ? 'End' : 'Start'}${rest}`);
  return peer instanceof HTMLInputElement && peer.type === type ? { input: peer, isEnd } : null;
}

function peerByName(input: HTMLInputElement): RangePeer | null {
  const pair = pairedNames.find((names) => names.some((name) => name === input.name));
  if (!pair) return null;
  const isEnd = input.name === pair[0];
  const scope = input.form ?? input.closest('dialog, section') ?? document;
  const peer = [...scope.querySelectorAll('input')].find(
    ({ name, type }) => name === pair[isEnd ? 1 : 0] && type === input.type,
  );
  return peer ? { input: peer, isEnd } : null;
}
