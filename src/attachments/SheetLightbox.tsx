import { SHEET_HOST } from '../ui/BottomSheet';
import { Portal } from '../ui/portal';
import { Lightbox, type LightboxProps } from './Lightbox';

/** A lightbox above all screens, for callers whose own view covers only a part of the window. */
export default function SheetLightbox(props: LightboxProps) {
  return (
    <Portal host={SHEET_HOST}>
      <Lightbox {...props} />
    </Portal>
  );
}
