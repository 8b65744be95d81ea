import { classifyRejection } from '../logging/rejections.ts'

type ClientError = Error & { code?: unknown }

const FEED_MISSING_CODES: unknown[] = [
  'ERR_UPDATER_CHANNEL_FILE_NOT_FOUND',
  'ERR_UPDATER_LATEST_VERSION_NOT_FOUND',
  'ERR_UPDATER_NO_PUBLISHED_VERSIONS',
]
const ENGINE_NETWORK_ERROR =
  /net::ERR_(?:INTERNET_DISCONNECTED|NETWORK|NAME_NOT_RESOLVED|CONNECTION|PROXY_CONNECTION|TIMED_OUT|ADDRESS_UNREACHABLE)/
/** Statuses of a server that is busy or under maintenance. */
const PASSING_STATUS = /^HTTP_ERROR_(?:408|429|5\d\d)$/

/** Nothing is published where this build looks for updates. */
export function feedFileMissingError({ code, message }: ClientError): boolean {
  return FEED_MISSING_CODES.includes(code) || (code === 'ENOENT' && message.includes('app-update.yml'))
}

export function isTransientNetworkError(error: ClientError): boolean {
  return (
    PASSING_STATUS.test(String(error.code)) ||
    ENGINE_NETWORK_ERROR.test(error.message) ||
    classifyRejection(error) === 'network'
  )
}
