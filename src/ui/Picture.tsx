import { Image, type ImageProps } from 'react-native';
import { loadableAddress } from './loadableAddress';

export interface PictureProps extends Omit<ImageProps, 'source' | 'src'> {
  /** An app file as a plain path or a "file://" address, or an address of the service. */
  uri: string;
  /** Allows a smaller version, for thumbnails: drawing a full photo fresh from the camera would delay the frame. */
  small?: boolean;
}

/** Draws a picture from a file or the service. All such pictures in the app go through it. */
export function Picture({ uri, small, ...props }: PictureProps) {
  'use no memo';
  return <Image {...props} source={{ uri: loadableAddress(uri, { small }) }} />;
}
