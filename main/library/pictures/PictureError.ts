/** A picture that can't be worked on as it is: trying again is of use only once it has changed. */
export class PictureError extends Error {}
