import { CircleCheck } from 'lucide-react';
import { useState } from 'react';
import { pictures } from '../../domain/pictures.ts';
import type { SentReport } from '../../domain/store/problemReports.ts';
import {
  Button,
  Dialog,
  Field,
  FormDialog,
  Input,
  PictureField,
  Select,
  TextArea,
  unfinishedForms,
  useFormDraft,
} from '../ui/index.ts';
import { ApiError, post } from './api.ts';
import { devicePlatform } from './platform.ts';

const CATEGORIES = [
  { value: 'bug', label: 'Something is broken — An error, crash, or wrong calculation' },
  { value: 'ui', label: 'UI / layout issue — Something looks wrong or is hard to use' },
  { value: 'performance', label: 'Slow or laggy — An action takes too long' },
  { value: 'feature', label: 'Feature request — Suggest something new' },
  { value: 'question', label: 'Question / how do I…? — You need help using something' },
  { value: 'other', label: 'Other — Anything else' },
] as const;

interface Report {
  category: (typeof CATEGORIES)[number]['value'];
  title: string;
  description: string;
  screenshot: string | null;
}

const unfinished = unfinishedForms<Report>();
const NOTHING: Report = { category: 'bug', title: '', description: '', screenshot: null };

/** The dialog for reporting a problem or a wish, with a picture. */
export default function ReportProblemDialog({ onClose }: { onClose: () => void }) {
  const draft = useFormDraft(unfinished, undefined, NOTHING);
  const { category, title, description, screenshot } = draft.values;
  const [sent, setSent] = useState<SentReport>();

  async function send() {
    try {
      const sent = await post<SentReport>('/api/reports', {
        category,
        title: title.trim(),
        description: description.trim(),
        screenshot,
        pageUrl: location.href,
        browserInfo: `${navigator.userAgent} | ${innerWidth}x${innerHeight} | ${navigator.language}`,
      });
      draft.forget();
      setSent(sent);
    } catch (reason) {
      throw reason instanceof ApiError ? reason : new Error('Network error. Please try again.');
    }
    return false;
  }

  if (sent) {
    return (
      <Dialog
        title={sent.isMailed ? 'Report sent — thank you!' : 'Report saved — thank you!'}
        before={<CircleCheck className="size-7 text-good" aria-hidden="true" />}
        onClose={onClose}
        foot={
          <Button kind="main" autoFocus onClick={onClose}>
            Close
          </Button>
        }
      >
        <p className="text-ink-2">{whoReads(sent)}</p>
      </Dialog>
    );
  }
  return (
    <FormDialog
      title="Report a Bug or Send Feedback"
      note="The more detail the better — what you were doing, what you expected, what happened instead. Screenshots help a lot."
      act="Send Report"
      doing="Sending…"
      className="max-w-xl! phone:max-w-none!"
      stays
      obstacle={title.trim() && description.trim() ? undefined : 'Please give it a short title and a description.'}
      draft={draft}
      save={send}
      onClose={onClose}
    >
      <div className="space-y-4">
        <Field label="Title" required>
          <Input
            maxLength={120}
            placeholder="e.g. Receipt does not print after cash sale"
            value={title}
            onChange={(title) => draft.set({ title })}
          />
        </Field>
        <Field label="What kind of report?" required>
          <Select value={category} onChange={(category) => draft.set({ category })} options={CATEGORIES} />
        </Field>
        <Field label="Description" required>
          <TextArea
            rows={6}
            placeholder={TELL_US}
            value={description}
            onChange={(description) => draft.set({ description })}
          />
        </Field>
        <PictureField
          label="Attach screenshot (optional)"
          choose="📷 Click to attach an image"
          rule={pictures.problemReport}
          picture={screenshot}
          onChange={(screenshot) => draft.set({ screenshot })}
        />
      </div>
    </FormDialog>
  );
}

function whoReads({ isMailed }: SentReport): string {
  if (isMailed) {
    return "We've received your report and will look into it. If we need more details we'll reach out via your account email.";
  }
  if (devicePlatform() === 'mobile')
    return "Your report will be sent to the shop's computer when there is a connection.";
  return "Your report is saved on the shop's computer. Nobody outside the shop sees it. If you need help now, tell the person who set up Orvek for you.";
}

const TELL_US = `Tell us:
• What were you doing?
• What did you expect?
• What happened instead?
• Any error messages?`;
