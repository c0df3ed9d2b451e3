import { t } from '../../shell/language/t'
import {
  fileExtension,
  isAudioFile,
  isDragonBonesFile,
  isGameAssetFile,
  isSpineFile,
  isTextFile,
  isVideoFile,
} from '../organize/fileKinds'

const pageStroke = 'stroke="#b8c2c5" stroke-opacity="0.5" stroke-width="5"'
const symbolFill = 'fill="#f4f6f6" fill-opacity="0.9"'

/** Each stands in the upper half of the page, clear of the label. */
const symbols = {
  video: `<path d="M294 140V216L366 178Z" ${symbolFill}/>`,
  audio: `<path transform="translate(157.8 57.2) scale(0.52)" d="M300 202V274A25 25 0 1 1 288 252V174L374 154V248A25 25 0 1 1 362 226V178L300 192Z" ${symbolFill}/>`,
  gameAsset: `<path transform="translate(174 86) scale(0.45)" d="M320 110L398 155V245L320 290L242 245V155ZM320 148L275 174V226L320 252L365 226V174Z" fill-rule="evenodd" ${symbolFill}/>`,
  other: `<path d="M356 102V154H406" fill="none" ${pageStroke}/>`,
}

/** A space can hold thousands of files of one kind, and all of them share one picture. */
const pictures = new Map<string, string>()

/** The drawn stand-in for a file that has no picture of its own. */
export function filePlaceholderDataUrl(value: string): string {
  const label = fileExtension(value).toUpperCase() || 'FILE'
  const [symbol, subtitle] = describe(value, label)
  const name = `${label} ${subtitle}`
  const picture = pictures.get(name) ?? drawPicture(label, symbols[symbol], subtitle)
  pictures.set(name, picture)
  return picture
}

function escapeXml(value: string): string {
  return value
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')
    .replaceAll("'", '&apos;')
}

function describe(value: string, label: string): [keyof typeof symbols, string] {
  if (isVideoFile(value)) return ['video', t('视频文件 · 点击播放')]
  if (isAudioFile(value)) return ['audio', t('音频文件 · 点击播放')]
  if (isGameAssetFile(value)) return ['gameAsset', describeGameAsset(value, label)]
  if (fileExtension(value) === 'pdf') return ['other', t('PDF 文件 · 点击预览')]
  if (isTextFile(value)) return ['other', t('文本文件 · 点击预览')]
  return ['other', t('在系统应用中打开')]
}

function describeGameAsset(value: string, label: string): string {
  if (isSpineFile(value)) return t('Spine 动画 · 点击预览')
  return isDragonBonesFile(value) ? t('DragonBones 动画 · 点击预览') : t('{0} 模型 · 点击预览', label)
}

function drawPicture(label: string, symbol: string, subtitle: string): string {
  const text = (y: number, size: number, look: string, content: string) =>
    `<text x="318" y="${y}" text-anchor="middle" font-family="-apple-system,BlinkMacSystemFont,Segoe UI,sans-serif" font-size="${size}" ${look}>${content}</text>`
  const picture = [
    '<svg xmlns="http://www.w3.org/2000/svg" width="640" height="440" viewBox="0 0 640 440">',
    '<rect width="640" height="440" rx="28" fill="#111a1f"/>',
    `<path d="M250 102H356L406 152V328A20 20 0 0 1 386 348H250A20 20 0 0 1 230 328V122A20 20 0 0 1 250 102Z" fill="#1d2a30" ${pageStroke}/>`,
    symbol,
    text(
      symbol === symbols.other ? 258 : 292,
      46,
      'font-weight="650" fill="#f4f6f6" fill-opacity="0.92"',
      escapeXml(label),
    ),
    text(392, 20, 'fill="#b8c2c5" fill-opacity="0.62"', subtitle),
    '</svg>',
  ].join('')
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(picture)}`
}
