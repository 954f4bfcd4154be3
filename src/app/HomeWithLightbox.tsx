import AttachmentLightbox from '../attachments/AttachmentLightbox';
import { deleteAttachmentWithUndo } from '../daylist/attachmentDeleteUndo';
import { TrailingMarksProvider } from '../daylist/trailingMarks';
import { DiagnosticsPrompt } from '../diagnostics/DiagnosticsPrompt';
import { HomeScreen } from '../home/HomeScreen';

export function HomeWithLightbox() {
  return (
    <>
      <TrailingMarksProvider>
        <HomeScreen />
      </TrailingMarksProvider>
      <AttachmentLightbox deleteAttachment={deleteAttachmentWithUndo} />
      <DiagnosticsPrompt />
    </>
  );
}
