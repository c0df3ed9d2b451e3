import './CloseButton.css'
import { GlassButton, type GlassButtonProps } from './GlassButton'
import { X } from './icons'

/** The small round cross of dialogs. */
export function CloseButton(props: GlassButtonProps & { 'aria-label': string }) {
  return (
    <GlassButton shape="circle" size="sm" noHighlight className="close-button" {...props}>
      <X size={13} aria-hidden="true" />
    </GlassButton>
  )
}
