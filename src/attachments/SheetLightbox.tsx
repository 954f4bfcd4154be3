import { SHEET_HOST } from '../ui/BottomSheet';
import { Portal } from '../ui/portal';
import { Lightbox, type LightboxProps } from './Lightbox';

/** A lightbox above every screen, for a host that does not fill its own. */
export default function SheetLightbox(props: LightboxProps) {
  return (
    <Portal host={SHEET_HOST}>
      <Lightbox {...props} />
    </Portal>
  );
}
