/** What a build or a run is set to; the same values reach pages and back-end. */
export interface Settings {
  serviceUrl: string;
  /** The providers' authorization pages, compared as origin and path. */
  googleAuthorizationUrl: string;
  appleAuthorizationUrl: string;
  termsUrl: string;
  privacyUrl: string;
  usageEventEndpoint: string;
  usageEventKey: string;
  /** The account that may keep local copies of shot feedback and sync the training backup. */
  maintainerAccountEmail: string;
  appVersion: string;
}

/** Everything follows from the service's address unless it is set by itself. */
export const settingsFrom = (
  values: Record<string, string | undefined>,
  appVersion = '0.1.0',
): Settings => {
  const serviceUrl = (values.TOVIX_SERVICE_URL || 'http://localhost:4780').replace(/\/+$/, '');
  return {
    serviceUrl,
    googleAuthorizationUrl: values.TOVIX_GOOGLE_URL || `${serviceUrl}/authorize/google`,
    appleAuthorizationUrl: values.TOVIX_APPLE_URL || `${serviceUrl}/authorize/apple`,
    termsUrl: values.TOVIX_TERMS_URL || `${serviceUrl}/terms`,
    privacyUrl: values.TOVIX_PRIVACY_URL || `${serviceUrl}/privacy`,
    usageEventEndpoint: values.TOVIX_EVENTS_URL || `${serviceUrl}/events`,
    usageEventKey: values.TOVIX_EVENTS_KEY || '',
    maintainerAccountEmail: values.TOVIX_MAINTAINER_EMAIL || '',
    appVersion,
  };
};
