/*
 * Pairs phones with computers: registers a computer, lists its devices, creates and claims codes,
 * and approves or revokes a device. The action in the body picks the step.
 */
import { PairingRequest, type RegisterReply } from '../../../src/shared/backend/protocol/phone-pairing.ts'
import { json, readJson, signedIn } from '../../http/endpoint.ts'
import { openPairing } from '../../phones/pairing.ts'

/** Each account reaches its own computers and phones only. */
export const POST = signedIn((call, { sql }) => {
  const request = readJson(call, PairingRequest)
  // Opened with the session's user, never with an id from the body, which keeps the steps within
  // one account.
  const pairing = openPairing(sql, call.session.user.id)
  switch (request.action) {
    case 'desktop.register':
      return json({ desktopId: pairing.register(request) } satisfies RegisterReply)
    case 'devices.list':
      return json({ devices: pairing.devices(request.desktopId) })
    case 'code.create':
      return json(pairing.createCode(request.desktopId))
    case 'code.claim':
      return json(pairing.claimCode(request))
    case 'device.approve':
      pairing.approve(request.deviceId)
      return json({})
    case 'device.revoke':
      pairing.revoke(request.deviceId)
      return json({})
  }
})
