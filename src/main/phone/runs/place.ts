import { siteHost } from '../../../shared/util/site-host.ts'

/** The application in which the user is. */
export interface FrontApp {
  name: string
  /** The address of the page that it shows, if it is a browser. */
  url?: string
}

export const pageHost = (front: FrontApp | null): string => siteHost(front?.url ?? '')

/** "Safari · example.com", or just the application. Empty when none is known. */
export const placeOf = (front: FrontApp | null): string =>
  [front?.name, pageHost(front)].filter(Boolean).join(' · ')
