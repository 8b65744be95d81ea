import { readJson } from '../../../../service/http/endpoint.ts'
import { Outage } from '../../control-protocol.ts'
import { control } from '../../practice-service.ts'

export const POST = control((call, { outages }) => {
  outages.begin(readJson(call, Outage))
  return { status: 204 }
})

/** Ends the outages of the path in "?path=", or all. */
export const DELETE = control(({ url }, { outages }) => {
  outages.end(url.searchParams.get('path') ?? undefined)
  return { status: 204 }
})
