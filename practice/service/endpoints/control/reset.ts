import { control } from '../../practice-service.ts'

/** Ends every outage and forgets the requests that came. What is stored stays. */
export const POST = control((_call, { outages, requests }) => {
  outages.end()
  requests.clear()
  return { status: 204 }
})
