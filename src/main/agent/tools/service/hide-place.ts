import { trimmedText } from '../../../../shared/util/cut-text.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { hiddenPlaceOf } from '../../../storage/hidden-place.ts'
import { readPrivacyGate, setPrivacyGate } from '../../../storage/privacy-gate.ts'

/** Lets a plan keep Jarn from looking at a site or app. Only the user can undo that. */
export const privacyTools = {
  async screen_hide(input: JsonObject): Promise<string> {
    const place = hiddenPlaceOf(trimmedText(input.place))
    if (!place) throw new Error('screen_hide needs {"place": "bank.example"}, or the name of an app.')
    const { hiddenPlaces = [] } = setPrivacyGate({
      hiddenPlaces: [...(readPrivacyGate().hiddenPlaces ?? []), place],
    })
    if (!hiddenPlaces.includes(place)) throw new Error(`${place} could not be hidden.`)
    return `Jarn no longer looks at ${place}. The user can change that in Profile, under Permissions.`
  },
}

export type PrivacyTools = typeof privacyTools
