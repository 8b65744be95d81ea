import './ipc.ts'

declare module './ipc.ts' {
  interface SettingsOps {
    /** Returns the id of the character that the user has picked. */
    'jarn:character:get': () => string
    'jarn:character:set': (id: string) => { ok: boolean }
    /** Chooses the account's character on a computer that has none yet. */
    'jarn:character:adopt': (id: string) => void
    'jarn:character:isVisible': () => boolean
    'jarn:character:hide': () => void
    /** Grows the window into the conversation card, or shrinks it back. */
    'jarn:character:setEngaged': (engaged: boolean) => void
    'jarn:character:exitTextInput': () => void
  }

  interface SettingsEvents {
    'jarn:characterChanged': (id: string) => void
    'jarn:characterVisible': (visible: boolean) => void
    /** From 1 to 4. */
    'jarn:characterScale': (scale: number) => void
    /** The user drew a circle with the pointer. The window has grown to hold a text field. */
    'jarn:swirl': () => void
  }

  interface SetupEvents {
    /** The setup shows this character for a while; null returns to the user's pick. */
    'jarn:characterArt': (id: string | null) => void
  }
}
