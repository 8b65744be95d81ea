import { ConnectorAuthError } from '../../contract/errors.ts'
import type { CheckedKey, VendorService } from '../../contract/vendor-service.ts'
import { type AppStoreCredentials, AppStoreKeyError, appStoreCredentials } from './credentials.ts'
import { fetchAppStoreReport } from './report.ts'

const NAME = 'App Store Connect'
const APPSTORE_API = 'https://api.appstoreconnect.apple.com'

function credentialsOf(values: Readonly<Record<string, string>>): AppStoreCredentials {
  try {
    return appStoreCredentials(values)
  } catch (error) {
    const message = error instanceof AppStoreKeyError ? error.message : 'That key did not work.'
    throw new ConnectorAuthError(message, 'token')
  }
}

/** Checks that the pasted key can read sales. */
export const checkAppStoreKey: NonNullable<VendorService['checkKey']> = async (
  values,
  { fetch },
): Promise<CheckedKey> => {
  const credentials = credentialsOf(values)
  const filters = {
    frequency: 'DAILY',
    reportType: 'SALES',
    reportSubType: 'SUMMARY',
    version: '1_0',
    vendorNumber: credentials.vendorNumber,
  }
  const deps = { fetch, now: Date.now, base: APPSTORE_API }
  const report = await fetchAppStoreReport('/v1/salesReports', filters, credentials, deps).catch(() => {
    throw new ConnectorAuthError(`Could not reach ${NAME} to check the key.`, 'timeout')
  })
  const { status, rows } = report
  const refuse = (message: string) => new ConnectorAuthError(message, 'denied')
  if (status === 401) throw refuse('That key did not work. Check the Issuer ID, Key ID and the .p8 file.')
  if (status === 403)
    throw refuse('That key cannot read sales. Use a Team key with the Sales or Finance role.')
  if (status === 400) throw refuse('App Store Connect did not accept those values. Check the vendor number.')
  // 404: there is no daily report yet.
  if (!rows && status !== 404)
    throw new ConnectorAuthError(`${NAME} answered ${status}. Try again in a moment.`, 'unsupported')
  return { secret: JSON.stringify(credentials) }
}
