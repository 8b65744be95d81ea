import { type ComponentProps, useEffect, useState } from 'react'
import type { EmbedOf, NotchEmbed } from '../../../../shared/answers/embeds/schemas.ts'
import { Button } from '../../../ui/kit/controls/button.tsx'
import textStyles from '../../controls/text.module.css'
import { CopyButton } from '../../visuals/code/code-block.tsx'

const COPIED_MS = 1600

/** A mini app's only ways to act outside its card. */
export interface NotchEmbedActions {
  onOpenUrl?(url: string): void
  /** Resolves to whether the text is on the clipboard. */
  onCopy?(text: string): Promise<boolean>
  /** `own` is the pressed button's label, which counts as the user's own words. */
  onAsk?(text: string, own: string): void
}

export interface MiniAppProps<Kind extends NotchEmbed['kind']> {
  embed: EmbedOf<Kind>
  actions: NotchEmbedActions
}

interface OpenButtonProps extends ComponentProps<typeof Button> {
  url: string | undefined
  actions: NotchEmbedActions
}

/** Draws nothing without an address. */
export function OpenButton({ url, actions, ...button }: OpenButtonProps) {
  return url && <Button small title={url} onClick={() => actions.onOpenUrl?.(url)} {...button} />
}

/** Returns a function that draws a card's copy buttons. Only the one that last copied reads "Copied". */
export function useCopyButtons({ onCopy }: NotchEmbedActions) {
  const [last, setLast] = useState<{ notice: string }>()
  useEffect(() => {
    if (!last) return
    const timer = setTimeout(() => setLast(undefined), COPIED_MS)
    return () => clearTimeout(timer)
  }, [last])

  return function copyButton(text: string, notice: string) {
    const copied = last?.notice === notice
    const copyText = () => void onCopy?.(text).then((worked) => setLast(worked ? { notice } : undefined))
    return (
      <>
        <CopyButton copied={copied} onCopy={copyText} />
        <span role="status" className={textStyles.spokenOnly}>
          {copied && notice}
        </span>
      </>
    )
  }
}
