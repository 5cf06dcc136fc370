/** Why a connection check ended. The check aborts its requests with an error of this code; the trace reads it there. */
export const detectionCodes = {
  timeout: 'DB_DETECTION_TIMEOUT',
  background: 'DB_DETECTION_BACKGROUND',
  changed: 'DB_DETECTION_CHANGED',
  stopped: 'DB_DETECTION_STOPPED',
  finished: 'DB_DETECTION_FINISHED',
} as const;

export type DetectionCode = (typeof detectionCodes)[keyof typeof detectionCodes];

const messages: Record<DetectionCode, string> = {
  DB_DETECTION_TIMEOUT: '连接商品数据库超时，请检查网络和数据库电脑后重试',
  DB_DETECTION_BACKGROUND: '应用已进入后台，本次连接检测已停止',
  DB_DETECTION_CHANGED: '连接目标或网络已变化，本次连接检测已停止',
  DB_DETECTION_STOPPED: '连接检测已停止',
  DB_DETECTION_FINISHED: '连接检测已结束',
};

export class DetectionError extends Error {
  readonly code: DetectionCode;
  constructor(code: DetectionCode) {
    super(messages[code]);
    this.name = code === detectionCodes.timeout ? 'TimeoutError' : 'AbortError';
    this.code = code;
  }
}

export function isDetectionCode(code: unknown): code is DetectionCode {
  return typeof code === 'string' && Object.hasOwn(messages, code);
}
