/** The id under which Jarn is registered at every played vendor. */
export const CLIENT_ID = 'practice'

/** Their codes are exchanged by the service, which has Jarn's secret. */
export const VENDORS_WITH_SECRET = ['google', 'quickbooks']

/** In the form of the application's configuration. */
export const PRACTICE_CLIENTS = [...VENDORS_WITH_SECRET, 'microsoft']
  .map((service) => `${service}=${CLIENT_ID}`)
  .join(' ')
