/** Where the build has put what loads on demand; it writes the addresses in. */
declare const __ON_DEMAND__: Readonly<Record<string, string>>;

let failures = 0;

/** A part of the program that few pages need. It has its own copy of whatever it imports. */
export async function loadOnDemand<Part>(name: string): Promise<Part> {
  // A browser never asks again for a module that it couldn't load, unless its address has changed.
  const attempt = failures ? `#${failures}` : '';
  try {
    return await import(/* @vite-ignore */ `${__ON_DEMAND__[name]}${attempt}`);
  } catch (error) {
    failures += 1;
    throw error;
  }
}
