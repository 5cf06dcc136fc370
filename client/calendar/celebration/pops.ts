/*
 * Makes the sound of the confetti from scratch, without audio files. Each pop is a crack of
 * filtered noise over a short falling tone, scheduled ahead on the audio clock. playPops returns
 * the nodes it made, and the caller has to give them to silencePops, which stops them and suspends
 * the shared context until the next burst resumes it.
 */
import { storedFeedbackSettings } from '../../ui/feedback/settings';

const noiseSeconds = 0.17;
const popTimes = [0, 0.13, 0.29] as const;

/** The page's one, kept between bursts. */
let shared: AudioContext | null = null;

/** Three soft pops, as loud as the user wants to hear the product. Answers what has to be silenced afterwards. */
export function playPops(): AudioNode[] {
  if (typeof window.AudioContext !== 'function') return [];
  const volume = storedFeedbackSettings().soundVolume / 100;
  if (volume === 0) return [];
  // A closed context can't be resumed, so it is replaced; a suspended one is used again.
  if (!shared || shared.state === 'closed') shared = new AudioContext();
  const context = shared;
  context.resume().catch(() => {
    // the browser allows no sound yet
  });
  // The three cracks share this noise, but each has its own source, because a source can be
  // started only once.
  const noise = dyingNoise(context);
  return popTimes.flatMap((delay, index) => {
    const start = context.currentTime + delay;
    // Later pops crack more softly: at half volume 0.17, then 0.1475, then 0.125. The thump stays
    // at 0.065.
    return [...crack(context, noise, start, volume * (0.34 - 0.045 * index)), ...thump(context, start, volume * 0.13)];
  });
}

export function silencePops(nodes: readonly AudioNode[]): void {
  for (const node of nodes) {
    try {
      if (node instanceof AudioScheduledSourceNode) node.stop();
      node.disconnect();
    } catch {
      // it never sounded, or has ended
    }
  }
  // An empty list means that nothing was played or it was silenced before, so the context is left
  // alone.
  if (nodes.length)
    shared?.suspend().catch(() => {
      // closed by the browser
    });
}

function dyingNoise(context: AudioContext): AudioBuffer {
  const length = Math.ceil(noiseSeconds * context.sampleRate);
  const buffer = context.createBuffer(1, length, context.sampleRate);
  const samples = buffer.getChannelData(0);
  for (let index = 0; index < length; index++) {
    // Random values between -1 and 1 under a falling curve: halfway through, about 0.29 of the
    // strength is left.
    samples[index] = (2 * Math.random() - 1) * (1 - index / length) ** 1.8;
  }
  return buffer;
}

function crack(context: AudioContext, noise: AudioBuffer, start: number, loudness: number): AudioNode[] {
  const source = context.createBufferSource();
  source.buffer = noise;
  const filter = context.createBiquadFilter();
  filter.type = 'bandpass';
  filter.frequency.value = 1100;
  filter.Q.value = 0.65;
  const gain = context.createGain();
  // An exponential ramp can't reach zero, so 0.0001 serves as silence.
  gain.gain.setValueAtTime(0.0001, start);
  gain.gain.linearRampToValueAtTime(loudness, start + 0.006);
  gain.gain.exponentialRampToValueAtTime(0.0001, start + noiseSeconds);
  source.connect(filter).connect(gain).connect(context.destination);
  source.start(start);
  return [source, filter, gain];
}

function thump(context: AudioContext, start: number, loudness: number): AudioNode[] {
  const tone = context.createOscillator();
  tone.frequency.setValueAtTime(145, start);
  tone.frequency.exponentialRampToValueAtTime(55, start + 0.095);
  const gain = context.createGain();
  gain.gain.setValueAtTime(loudness, start);
  gain.gain.exponentialRampToValueAtTime(0.0001, start + 0.105);
  tone.connect(gain).connect(context.destination);
  tone.start(start);
  // An oscillator doesn't end by itself. It stops 5 ms after its loudness has run out, so no click
  // is heard.
  tone.stop(start + 0.11);
  return [tone, gain];
}
