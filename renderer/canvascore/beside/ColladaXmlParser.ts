import { XmlElement, XmlParser } from './XmlParser'

/** Drawing as many takes a while already. */
const MOST_NODES = 200_000

/** Reads COLLADA, which the loader of the 3D library leaves to the page. */
export class ColladaXmlParser extends XmlParser {
  override parseFromString(text: string): XmlElement {
    const document = super.parseFromString(text)
    for (const polygons of document.getElementsByTagName('polygons')) joinFaces(polygons)
    checkNodes(document)
    return document
  }
}

/** The loader copies each node wherever another one names it: thirty that name the next one twice make a billion. */
function checkNodes(document: XmlElement): void {
  const nodes = new Map(document.getElementsByTagName('node').map((node) => [node.getAttribute('id'), node]))
  const counts = new Map<XmlElement, number>()
  const count = (node: XmlElement): number => {
    const known = counts.get(node)
    if (known !== undefined) return known
    // One that holds itself has no end.
    counts.set(node, Number.POSITIVE_INFINITY)
    let all = 1
    for (const part of node.childNodes) {
      const named = part.nodeName === 'instance_node' && nodes.get(part.getAttribute('url')?.slice(1) ?? '')
      if (named) all += count(named)
      else if (part.nodeName === 'node') all += count(part)
    }
    counts.set(node, all)
    return all
  }
  for (const node of nodes.values())
    if (count(node) > MOST_NODES) throw new Error('The model has too many parts.')
}

/** Of faces that stand one by one, the loader would read only the last. */
function joinFaces(polygons: XmlElement): void {
  const inputs = polygons.childNodes.filter(({ nodeName }) => nodeName === 'input')
  const numbersPerCorner = 1 + Math.max(...inputs.map((input) => Number(input.getAttribute('offset'))))
  const faces = polygons.getElementsByTagName('p').map(({ textContent }) => textContent.trim().split(/\s+/))
  const list = (name: string, values: readonly (string | number)[]) => {
    const element = new XmlElement(name, new Map(), polygons)
    element.text = values.join(' ')
    return element
  }
  polygons.nodeName = 'polylist'
  polygons.childNodes = [
    ...inputs,
    list(
      'vcount',
      faces.map((face) => face.length / numbersPerCorner),
    ),
    list('p', faces.flat()),
  ]
}
