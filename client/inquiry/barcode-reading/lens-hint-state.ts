/** What the camera looks like at one moment. */
export interface LensSnapshot {
  /** The picture runs and the page is in view. */
  readonly active: boolean;
  /** Something else is being said already. */
  readonly blocked: boolean;
  /** The camera's stream: another one begins to count anew. */
  readonly session: unknown;
  /** When a code was last found. */
  readonly lastFound: number;
}

export interface LensHintDiagnostics {
  readonly running: boolean;
  readonly visible: boolean;
  readonly started: number;
  readonly lastFound: number;
}

interface LensHintState {
  /** Whether the hint shows. */
  update(snapshot: LensSnapshot, now: number): boolean;
  reset(): void;
  diagnostics(): LensHintDiagnostics;
}

const idle: LensHintDiagnostics = { running: false, visible: false, started: 0, lastFound: 0 };

/** Who has aimed for so long without a find needs a hint. */
export function createState(thresholdMs = 3000): LensHintState {
  let session: unknown;
  let current = idle;
  const reset = (): void => {
    session = undefined;
    current = idle;
  };
  return {
    update({ active, blocked, session: seen, lastFound }, now) {
      if (!active || blocked || !seen || !Number.isFinite(now)) {
        reset();
        return false;
      }
      if (!current.running || session !== seen || now < current.started) {
        session = seen;
        current = { running: true, visible: false, started: now, lastFound };
      } else if (lastFound > current.lastFound) {
        current = { ...current, lastFound, started: Math.max(current.started, Math.min(now, lastFound)) };
      }
      current = { ...current, visible: now - current.started >= thresholdMs };
      return current.visible;
    },
    reset,
    diagnostics: () => ({ ...current }),
  };
}
