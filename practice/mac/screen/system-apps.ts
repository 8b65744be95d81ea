/** Parts of the system that show alerts in their own name. */
export const alertOwners = { prompt: 'UserNotificationCenter', refusal: 'CoreServicesUIAgent' }

export const systemApps = [
  { name: alertOwners.prompt, bundleId: 'com.apple.UserNotificationCenter' },
  { name: alertOwners.refusal, bundleId: 'com.apple.coreservices.uiagent' },
]
