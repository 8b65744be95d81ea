/** Pictures of the screen and what they must not show. */
export const perception = {
  isSensitiveApp: () => true,
  isPrivateWindow: () => true,
  captureWindow: async () => null,
  captureRegionJpeg: async () => null,
  frontReady: () => false,
  startWarmUp: () => false,
  startScreenPrefetch() {},
  sensitiveScreen: () => true,
  fetchAskFrame: async () => null,
  lastSkipReason: () => undefined,
}
