/** What a camera's name tells of it, in English or Chinese. */
const facesUser = /front|user|前置|自拍/i;
const merits: readonly [RegExp, number][] = [
  [facesUser, -1000],
  [/back|rear|environment|后置/i, 80],
  [/main|primary|主摄/i, 55],
  [/wide|广角/i, 35],
  [/tele|zoom|长焦|远摄/i, -300],
];

export function barcodeCameraScore({ label }: Pick<MediaDeviceInfo, 'label'>): number {
  return merits.reduce((sum, [named, merit]) => sum + (named.test(label) ? merit : 0), 0);
}

/** Best first. The camera that faces the user serves only where there is no other. */
export function usableCameras<Camera extends Pick<MediaDeviceInfo, 'label'>>(cameras: readonly Camera[]): Camera[] {
  const rear = cameras.filter(({ label }) => !facesUser.test(label));
  return (rear.length > 0 ? rear : [...cameras]).sort((a, b) => barcodeCameraScore(b) - barcodeCameraScore(a));
}

export function nextCamera<Camera extends Pick<MediaDeviceInfo, 'deviceId'>>(
  cameras: readonly Camera[],
  currentId: string | undefined,
): Camera | undefined {
  const current = cameras.findIndex(({ deviceId }) => deviceId === currentId);
  return cameras[(current + 1) % cameras.length];
}

/** Only what the camera can do and doesn't do already. */
export function wantedSettings(can: MediaTrackCapabilities, has: MediaTrackSettings): MediaTrackConstraintSet {
  const wanted: MediaTrackConstraintSet = {};
  if (can.zoom) {
    const zoom = Math.max(can.zoom.min ?? 1, Math.min(1, can.zoom.max ?? 1));
    if (has.zoom !== zoom) wanted.zoom = zoom;
  }
  if (can.focusMode?.includes('continuous') && has.focusMode !== 'continuous') wanted.focusMode = 'continuous';
  return wanted;
}
