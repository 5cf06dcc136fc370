import type { MotionMode, MotionPreference } from '../services';

export const motionPreferences: readonly { word: MotionPreference; label: string; description: string }[] = [
  { word: 'auto', label: '自动', description: '按这台手机的性能选择' },
  { word: 'standard', label: '标准', description: '使用完整的界面动画' },
  { word: 'lite', label: '精简', description: '只保留简短的淡入，适合较慢的手机' },
  { word: 'off', label: '关闭', description: '界面直接切换，没有动画' },
];

export function motionPreference(value: unknown): MotionPreference {
  return motionPreferences.find(({ word }) => word === value)?.word ?? 'auto';
}

/** The app's judgement of the device counts; without one, memory (GB) and processor cores must both be above 4. */
export function deviceIsCapable(tier: unknown, figures: readonly unknown[]): boolean {
  if (tier === 'standard' || tier === 'lite') return tier === 'standard';
  return figures.every((figure) => typeof figure === 'number' && Number.isFinite(figure) && figure > 4);
}

export function effectiveMotionMode(given: {
  preference: MotionPreference;
  handheld: boolean;
  reducedBySystem: boolean;
  capable: boolean;
}): MotionMode {
  const { preference, handheld, reducedBySystem, capable } = given;
  if (handheld || reducedBySystem || preference === 'off') return 'off';
  // Whoever asks for it gets it, on a slow phone too.
  if (preference === 'standard') return 'standard';
  return preference === 'lite' || !capable ? 'lite' : 'standard';
}
