import { SHEET_HOST } from '../ui/BottomSheet';
import { Portal } from '../ui/portal';
import { Lightbox, type LightboxProps } from './Lightbox';

/** A lightbox above every screen, for hosts that do not fill their own screen. */
export default function SheetLightbox(props: LightboxProps) {
  return (
    <Portal host={SHEET_HOST}>
      <Lightbox {...props} />
    </Portal>
  );
}
