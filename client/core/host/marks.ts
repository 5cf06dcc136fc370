export interface PageSurroundings {
  userAgent: string;
  /** Query part of the page's address. */
  search: string;
  /** The phone app has put its bridge on the page. */
  hasAndroidBridge: boolean;
  compactScreen: boolean;
}

export interface HostMarks {
  windowsShell: boolean;
  /** The phone app, or a plain browser on a phone: both get the phone's layout. */
  phoneShell: boolean;
}

export function hostMarks({ userAgent, search, hasAndroidBridge, compactScreen }: PageSurroundings): HostMarks {
  const windowsUserAgent = /VarnoWindows\//i.test(userAgent);
  return {
    windowsShell: windowsUserAgent || /(^|[?&])client=windows(&|$)/i.test(search),
    phoneShell: hasAndroidBridge || (!windowsUserAgent && compactScreen),
  };
}
