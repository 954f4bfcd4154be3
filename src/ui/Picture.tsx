import { Image, type ImageProps } from 'react-native';
import { loadableAddress } from './loadableAddress';

export interface PictureProps extends Omit<ImageProps, 'source' | 'src'> {
  /** An app file as a plain path or a "file://" text, or an address of the service. */
  uri: string;
  /** For a thumbnail's place: a photo fresh from the camera holds up the frame in which it is drawn. */
  small?: boolean;
}

/** Every picture of the app that is a file. */
export function Picture({ uri, small, ...props }: PictureProps) {
  'use no memo';
  return <Image {...props} source={{ uri: loadableAddress(uri, { small }) }} />;
}
