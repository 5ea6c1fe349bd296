export interface PictureSize {
  width: number;
  height: number;
}

/** The largest part around the middle that has the proportions of the size, for `drawImage`: nothing is stretched. */
export function findMiddle(
  picture: PictureSize,
  { width, height }: PictureSize,
): [x: number, y: number, width: number, height: number] {
  const scale = Math.min(picture.width / width, picture.height / height);
  return [(picture.width - width * scale) / 2, (picture.height - height * scale) / 2, width * scale, height * scale];
}
