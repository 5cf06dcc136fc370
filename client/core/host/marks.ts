export interface PageSurroundings {
  userAgent: string;
  /** Query part of the page's address. */
  search: string;
  /** The phone app has put its bridge on the page. */
  hasAndroidBridge: boolean;
  compactScreen: boolean;
}

interface HostMarks {
  windowsShell: boolean;
  /** The phone app, or a plain browser on a phone: both get the phone's layout. */
  phoneShell: boolean;
}

/** The address under which the desktop shell opens its first page. */
export const isWindowsLaunch = (search: string): boolean => /(^|[?&])client=windows(&|$)/i.test(search);

export function hostMarks({ userAgent, search, hasAndroidBridge, compactScreen }: PageSurroundings): HostMarks {
  const windowsUserAgent = /VarnoWindows\//i.test(userAgent);
  return {
    windowsShell: windowsUserAgent || isWindowsLaunch(search),
    phoneShell: hasAndroidBridge || (!windowsUserAgent && compactScreen),
  };
}
