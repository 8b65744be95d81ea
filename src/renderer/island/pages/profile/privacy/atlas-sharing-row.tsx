/*
 * Shows the switch for sharing what Jarn learns about apps, with a sentence that follows its
 * position.
 */
import { SwitchRow } from '../../rows/switch-row.tsx'
import { useSetting } from '../../rows/use-setting.ts'

/** Whether what Jarn learns about apps also helps other users. */
export function AtlasSharingRow() {
  const { readAtlasSharing, writeAtlasSharing } = window.jarnPrivacy
  // Sharing counts as on until the stored choice is read. The switch and the sentence use this one
  // value, so they cannot disagree.
  const [isSharing, setSharing] = useSetting(true, { read: readAtlasSharing, write: writeAtlasSharing })
  return (
    <SwitchRow
      icon="sparkles"
      tint="purple"
      title="Share what Jarn learns about apps"
      about={
        isSharing
          ? 'Jarn shares what it reads in public documentation, and nothing of yours.'
          : 'Off. Jarn shares nothing, and does not search the web for documentation.'
      }
      checked={isSharing}
      onChange={setSharing}
    />
  )
}
