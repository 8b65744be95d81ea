import { json } from '../../../../service/http/endpoint.ts'
import { control } from '../../practice-service.ts'

/** The requests received, oldest first, except those of the control path itself. */
export const GET = control((_call, { requests }) => json(requests.list()))
