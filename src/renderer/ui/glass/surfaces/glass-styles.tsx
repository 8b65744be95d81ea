import GLASS_CSS from './host.css?inline'

/** Puts the styles of glass surfaces into the page, once however often it is rendered. */
export function GlassStyles() {
  return (
    <style href="liquid-glass" precedence="default">
      {GLASS_CSS}
    </style>
  )
}
