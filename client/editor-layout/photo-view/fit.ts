/** How large a photo is shown: whole, and as large as its place allows. */

interface Turn {
  degrees: number;
  /** -1 where left and right are exchanged. */
  mirror: number;
}

interface Size {
  width: number;
  height: number;
}

const margin = 12;

/** The turn that an inline transform gives a picture. */
export function turnOf(transform: string): Turn {
  const degrees = /rotate\((-?\d+(?:\.\d+)?)deg\)/.exec(transform)?.[1] ?? 0;
  const mirror = /scaleX\((-?1)\)/.exec(transform)?.[1] ?? 1;
  return { degrees: Number(degrees), mirror: Number(mirror) };
}

/** Before it is turned. */
export function fitPhoto(photo: Size, stage: Size, { degrees }: Turn): Size {
  const isSideways = degrees % 180 !== 0;
  const [width, height] = isSideways ? [photo.height, photo.width] : [photo.width, photo.height];
  const scale = Math.min(Math.max(1, stage.width - margin) / width, Math.max(1, stage.height - margin) / height);
  return { width: photo.width * scale, height: photo.height * scale };
}
