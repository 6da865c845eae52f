import { CoreEditorRichTextEditorComponent } from './rich-text-editor/rich-text-editor';

/** For the `imports` of templates that use the editor. */
export const CoreEditorComponentsModule = [CoreEditorRichTextEditorComponent] as const;
