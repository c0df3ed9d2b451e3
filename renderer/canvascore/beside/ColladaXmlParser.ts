import { XmlElement, XmlParser } from './XmlParser'

/** Reads COLLADA, which the loader of the 3D library leaves to the page. */
export class ColladaXmlParser extends XmlParser {
  override parseFromString(text: string): XmlElement {
    const document = super.parseFromString(text)
    for (const polygons of document.getElementsByTagName('polygons')) joinFaces(polygons)
    return document
  }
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
