import { readText } from '../core/storage';

/** Some shops label goods with QR codes that hold nothing but the product's number. Who wants them read switches it on. */

export const qrSettingKey = 'varno-camera-qr-v1';

export const readsQrCodes = (): boolean => readText(qrSettingKey) === 'true';
