import type { Sharp } from 'sharp'
import type { PictureMetadata } from './readMetadata'

/** Brings a picture's colours into sRGB where the image library, left to itself, takes them for others. */
export function correctColors(picture: Sharp, { space, hasProfile, pngColors }: PictureMetadata): Sharp {
  // It scales such numbers as if they were red, green and blue.
  if (space === 'lab') picture.pipelineColourspace('srgb')
  // With more bits it passes over the profile.
  if (space === 'grey16' && hasProfile) picture.pipelineColourspace('b-w')
  // It darkens before it scales, and brightens afterwards; each has its limits.
  const gamma = pngColors?.gamma
  return gamma ? picture.gamma(toLimits(gamma), toLimits(1 / gamma)) : picture
}

function toLimits(gamma: number): number {
  return Math.min(3, Math.max(1, gamma))
}
