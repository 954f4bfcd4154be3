import { Image, type ImageProps } from 'react-native';
import { loadableAddress } from './loadableAddress';

export interface PictureProps extends Omit<ImageProps, 'source' | 'src'> {
  /** An app file as a plain path or a "file://" text, or an address of the service. */
  uri: string;
}

/** Every picture of the app that is a file. */
export function Picture({ uri, ...props }: PictureProps) {
  return <Image {...props} source={{ uri: loadableAddress(uri) }} />;
}
