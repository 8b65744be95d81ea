import { type ComponentProps, type ReactNode, useState } from 'react'
import { secureAddress } from '../../../shared/answers/addresses.ts'
import text from '../controls/text.module.css'
import kit from './visuals.module.css'

/** Opens addresses in the user's browser. `failure` is a status line after one that did not open. */
export function useOpenUrl() {
  const [failed, setFailed] = useState(false)
  function openUrl(url: string): void {
    setFailed(false)
    window.jarn.openUrl(url).then(
      ({ ok }) => setFailed(!ok),
      () => setFailed(true),
    )
  }
  const failure = failed && (
    <span role="status" className={text.note} data-tone="danger">
      {' '}
      Could not open this source.
    </span>
  )
  return { openUrl, failure }
}

interface OutsideLinkProps extends ComponentProps<'a'> {
  href: string
  /** Opens the address in place of the link itself. */
  onOpen?(url: string): void
}

export function OutsideLink({ href, onOpen, ...link }: OutsideLinkProps) {
  return (
    <a
      href={href}
      target="_blank"
      rel="noopener noreferrer"
      draggable={false}
      onClick={(event) => {
        if (!onOpen) return
        event.preventDefault()
        onOpen(href)
      }}
      {...link}
    />
  )
}

/** Draws nothing unless `url` is an https address. */
export function EvidenceLink({ url, children }: { url: unknown; children: ReactNode }) {
  const { openUrl, failure } = useOpenUrl()
  const address = secureAddress(url)
  if (!address) return null
  return (
    <>
      <OutsideLink className={kit.link} href={address} title={address} onOpen={openUrl}>
        {children}
      </OutsideLink>
      {failure}
    </>
  )
}
