import { createElement, type Ref, type SVGProps } from 'react'

/** A drawing as the icon set delivers it. */
type IconSetDrawing = readonly (readonly [tag: string, attributes: IconNode['attributes']])[]

/** One element of a drawing in a 24 × 24 box. An `opacity` puts it into the layer beneath. */
export interface IconNode {
  readonly tag: string
  readonly attributes: Readonly<Record<string, string | number>>
}

export interface IconProps extends Omit<SVGProps<SVGSVGElement>, 'ref'> {
  ref?: Ref<SVGSVGElement>
  color?: string
  size?: number
  strokeWidth?: number
  /** Keeps the line's width on screen, whatever the size. */
  absoluteStrokeWidth?: boolean
  altIcon?: readonly IconNode[]
  showAlt?: boolean
  primaryColor?: string
  /** Draws the layer beneath in a colour of its own. */
  secondaryColor?: string
  disableSecondaryOpacity?: boolean
}

export interface IconComponent {
  (props: IconProps): React.JSX.Element
  displayName: string
}

/** Makes a component from a drawing of the icon set. */
export function createIcon(drawing: IconSetDrawing, displayName: string): IconComponent {
  return createNativeIcon(toIconNodes(drawing), displayName)
}

export function toIconNodes(drawing: IconSetDrawing): IconNode[] {
  return drawing.map(([tag, attributes]) => ({ tag, attributes }))
}

export function createNativeIcon(drawing: readonly IconNode[], displayName: string): IconComponent {
  const icon: IconComponent = (props) => renderIcon(drawing, displayName, props)
  icon.displayName = displayName
  return icon
}

function renderIcon(
  drawing: readonly IconNode[],
  displayName: string,
  {
    color = 'currentColor',
    size = 24,
    strokeWidth = 1.75,
    absoluteStrokeWidth = false,
    className = '',
    altIcon,
    showAlt = false,
    primaryColor,
    secondaryColor,
    disableSecondaryOpacity = false,
    ...others
  }: IconProps,
) {
  const width = absoluteStrokeWidth ? (strokeWidth * 24) / size : strokeWidth
  const nodes = showAlt && altIcon ? altIcon : drawing
  const beneath = nodes.filter(isSecondary)
  const above = nodes.filter((node) => !isSecondary(node))

  const draw = (node: IconNode, index: number) => {
    const { key: _, opacity, ...attributes } = node.attributes
    const layerColor = isSecondary(node) ? secondaryColor : (primaryColor ?? color)
    return createElement(node.tag, {
      ...attributes,
      stroke: 'currentColor',
      strokeWidth: width,
      ...(secondaryColor && { ['stroke' in attributes ? 'stroke' : 'fill']: layerColor }),
      ...(isSecondary(node) && !disableSecondaryOpacity && { opacity }),
      key: getNodeKey(node.attributes, index, displayName),
    })
  }
  return (
    // biome-ignore lint/a11y/noSvgWithoutTitle: the control around an icon carries the name.
    <svg
      xmlns="http://www.w3.org/2000/svg"
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      color={primaryColor ?? color}
      className={className}
      strokeWidth={width}
      stroke="currentColor"
      {...others}
    >
      {[...beneath, ...above].map(draw)}
    </svg>
  )
}

export function getNodeKey(attributes: IconNode['attributes'], index: number, displayName: string): string {
  return String(attributes.key ?? `${displayName}-${index}`)
}

function isSecondary({ attributes }: IconNode): boolean {
  return attributes.opacity !== undefined
}
