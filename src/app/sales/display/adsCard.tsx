/*
 * Shows and changes the ads of the customer display: uploading pictures and videos, writing text
 * ads, reordering, hiding and deleting. The list comes from the `customer-display-ads` query, and
 * no second copy is kept in state: a change goes to the server, then the query is refreshed and
 * the card renders the new list. A new ad gets the number after the last ad's, which relies on the
 * list ending with the highest `displayOrder`. The card and the list each have their own `useAct`,
 * so a failed upload and a failed move show their errors in separate places.
 */
import { useState } from 'react';
import { pictures } from '../../../domain/pictures.ts';
import { type CustomerDisplayAd, MAX_TEXT_ADS, MAX_VIDEO_BYTES } from '../../../domain/sales/customerDisplay.ts';
import { refresh } from '../../shell/queries.ts';
import {
  Badge,
  Button,
  ConfirmDialog,
  cx,
  Empty,
  ErrorLine,
  FileButton,
  FormCard,
  Loaded,
  look,
  readAsDataUrl,
  shrinkPicture,
  useAct,
} from '../../ui/index.ts';
import { AdRepair } from './adRepair.tsx';
import { TextAd } from './ads.tsx';
import { createAd, deleteAd, updateAd, useAds } from './api.ts';
import { TextAdDialog } from './textAdDialog.tsx';

/**
 * Merges with the desktop app's global interface. The method is optional, so a caller must cope
 * with its absence as well as with an undefined answer.
 */
declare global {
  interface OrvekDesktop {
    openCustomerDisplay?(): Promise<{ opened?: boolean; multiMonitor?: boolean } | undefined>;
  }
}

/** The settings for the ads that the customer display shows beside the cart. */
export function CustomerDisplayAdsCard() {
  const ads = useAds();
  // Undefined means that the dialog is closed, `{}` that it adds a new ad, and `{ ad }` that it
  // edits that one.
  const [editing, setEditing] = useState<{ ad?: CustomerDisplayAd }>();
  const { isBusy, error, act } = useAct();
  // The number of ads may be a place that is taken, because some ads may have been deleted.
  const displayOrder = (ads.data?.at(-1)?.displayOrder ?? -1) + 1;
  // This is 0 until the ads have loaded, and then the button shows no counter. Hidden text ads
  // count towards the maximum too.
  const textAds = ads.data?.filter(({ mediaType }) => mediaType === 'text').length ?? 0;

  // A file that `mediaOf` refuses throws before `createAd` runs, so no ad is made, and `act`
  // receives the error.
  async function upload(file: File) {
    await createAd({ imageData: await mediaOf(file), displayOrder });
    await refresh('customer-display-ads');
  }

  return (
    <FormCard
      name="Customer Display"
      help="Second-screen display showing the customer their cart on the left and rotating ads on the right. On the desktop app it auto-launches borderless and full-screen on the second monitor at startup; use this button to re-open it if you've closed it, or to launch it on single-monitor setups."
    >
      <div className="space-y-4">
        <div className="flex flex-wrap gap-2">
          <Button
            title="Open the customer-facing display on the second monitor (or as a popup if single-monitor)"
            onClick={openCustomerDisplayWindow}
          >
            📺 Open Display
          </Button>
          <FileButton
            accept="image/*,video/mp4,video/webm"
            label="Image or video for the customer display"
            busy={isBusy && 'Uploading…'}
            onFile={(file) => act(() => upload(file))}
          >
            + Upload Image / Video
          </FileButton>
          <Button
            title="Add a text-only ad — no image needed"
            obstacle={
              textAds >= MAX_TEXT_ADS && `Maximum of ${MAX_TEXT_ADS} text ads reached — delete one to add another`
            }
            onClick={() => setEditing({})}
          >
            {textAds > 0 ? `+ Add Text Ad (${textAds}/${MAX_TEXT_ADS})` : '+ Add Text Ad'}
          </Button>
        </div>
        <div>
          <h3 className="font-semibold">Ads on the display</h3>
          <p className={look.hint}>
            Images rotate every 6 seconds. Videos play through to the end (up to 30 s) before the next ad shows. Keep
            videos under ~7 MB — there's no browser-side compression.
          </p>
        </div>
        {error && <ErrorLine>{error}</ErrorLine>}
        <Loaded query={ads} failed="Couldn't load the ads">
          {(ads) => <AdList ads={ads} onEdit={(ad) => setEditing({ ad })} />}
        </Loaded>
        <AdRepair count={ads.data?.length ?? 0} />
      </div>
      {editing && <TextAdDialog ad={editing.ad} displayOrder={displayOrder} onClose={() => setEditing(undefined)} />}
    </FormCard>
  );
}

/**
 * In a browser there is no `orvekDesktop`, so the answer is undefined and a popup opens. On the
 * desktop app the popup is only for an answer with neither flag set. The popup has a fixed window
 * name, so a second click reuses the open window instead of adding another.
 */
async function openCustomerDisplayWindow() {
  const answer = await globalThis.orvekDesktop?.openCustomerDisplay?.();
  if (answer?.opened || answer?.multiMonitor) return;
  window.open('/customer-display', 'orvek-customer-display', 'popup=yes,width=900,height=1200');
}

/**
 * Turns the picked file into a data URL, or throws an error with a text for the user. Pictures are
 * shrunk first, while videos are sent as they are and so need a limit.
 */
async function mediaOf(file: File): Promise<string> {
  if (file.type.startsWith('image/')) return (await shrinkPicture(file, pictures.ad)).dataUrl;
  // The `accept` list of a file button is only a hint to the browser, so other files can still
  // arrive here, also ones with an empty type.
  if (!file.type.startsWith('video/')) throw new Error('Please pick an image or a video (mp4 / webm).');
  const dataUrl = await readAsDataUrl(file);
  // The limit applies to the length of the data URL, not to the file. Base64 makes 4 characters
  // out of 3 bytes, so a 6 MB video is about 8 million characters long. The message gives the size
  // of the file, as that is what the user can look up.
  if (dataUrl.length <= MAX_VIDEO_BYTES) return dataUrl;
  const size = Math.round(file.size / 1024 / 1024);
  throw new Error(
    `Video is too large (~${size}MB). Max ~7MB. Please trim or compress it first (try HandBrake or an online MP4 compressor).`,
  );
}

function AdList({ ads, onEdit }: { ads: readonly CustomerDisplayAd[]; onEdit: (ad: CustomerDisplayAd) => void }) {
  const [deleting, setDeleting] = useState<CustomerDisplayAd>();
  const { error, act } = useAct();

  // Refreshes after a failure too, because a move sends several updates and some may have been
  // saved before one failed. `finally` passes the failure on, so `act` still gets it.
  const change = (work: () => Promise<unknown>) => act(() => work().finally(() => refresh('customer-display-ads')));

  /** Moves an ad and renumbers the whole list, because several ads may have the same `displayOrder`. */
  function move(at: number, to: number) {
    const order = [...ads];
    // The inner `splice` runs first and takes the ad out, then the outer one puts it in at `to`.
    // With A, B, C and `move(2, 1)`, C is removed, which leaves A, B, and then goes in at 1: A, C,
    // B.
    order.splice(to, 0, ...order.splice(at, 1));
    // Sends an update only for ads whose number differs from their place. If A, B, C have 0, 0, 1
    // and C moves up, the order A, C, B needs 0, 1, 2, so only B is updated.
    return change(() =>
      Promise.all(
        order.map(({ id, displayOrder }, place) => displayOrder !== place && updateAd(id, { displayOrder: place })),
      ),
    );
  }

  if (ads.length === 0) return <Empty title="No ads yet.">Upload an image to start.</Empty>;
  return (
    <>
      {error && <ErrorLine>{error}</ErrorLine>}
      <ul className="grid grid-cols-[repeat(auto-fill,minmax(12.5rem,1fr))] gap-3 phone:grid-cols-1">
        {ads.map((ad, at) => (
          <li
            key={ad.id}
            className={cx('overflow-hidden rounded-md border border-line', !ad.active && '*:first:opacity-50')}
          >
            <div className="relative aspect-4/3 bg-surface-2">
              <Preview ad={ad} />
              <Badge className="absolute top-2 left-2 bg-ink! text-surface!">{KINDS[ad.mediaType]}</Badge>
            </div>
            <div className="flex items-center border-t border-line bg-surface py-1 pr-1 pl-3">
              <span className="money mr-auto text-sm font-medium text-ink-2">#{at + 1}</span>
              {ad.mediaType === 'text' && <Act title="Edit text" sign="✎" onClick={() => onEdit(ad)} />}
              <Act title="Move up" sign="↑" disabled={at === 0} onClick={() => move(at, at - 1)} />
              <Act title="Move down" sign="↓" disabled={at === ads.length - 1} onClick={() => move(at, at + 1)} />
              <Act
                title={ad.active ? 'Hide' : 'Show'}
                sign={ad.active ? '👁' : '🚫'}
                onClick={() => change(() => updateAd(ad.id, { active: !ad.active }))}
              />
              <Act title="Delete" sign="×" onClick={() => setDeleting(ad)} />
            </div>
          </li>
        ))}
      </ul>
      {deleting && (
        <ConfirmDialog
          title="Delete this ad?"
          act="Delete"
          doing="Deleting…"
          onConfirm={async () => {
            // The list is refreshed only once the server has deleted the ad; if that fails, the
            // error goes to the dialog's caller of `onConfirm`.
            await deleteAd(deleting.id);
            await refresh('customer-display-ads');
          }}
          onClose={() => setDeleting(undefined)}
        />
      )}
    </>
  );
}

/**
 * The `Record` type makes a new media type a type error until it has a label here.
 */
const KINDS: Record<CustomerDisplayAd['mediaType'], string> = { text: 'Text', image: 'Image', video: '▶ Video' };

/**
 * A small button that shows only a sign. The title is also its `aria-label`, because a screen
 * reader can't make sense of signs such as ↑ or ✎.
 */
function Act({
  title,
  sign,
  disabled,
  onClick,
}: {
  title: string;
  sign: string;
  disabled?: boolean;
  onClick: () => unknown;
}) {
  return (
    <Button
      kind="quiet"
      title={title}
      aria-label={title}
      disabled={disabled}
      className="size-8! px-0! phone:size-11!"
      onClick={onClick}
    >
      {sign}
    </Button>
  );
}

/**
 * `imageData` holds the source of a video as well as that of a picture. The video has to be muted,
 * because browsers block autoplay with sound.
 */
function Preview({ ad }: { ad: CustomerDisplayAd }) {
  if (ad.mediaType === 'text') return <TextAd small ad={ad} />;
  if (ad.mediaType === 'video') {
    return <video muted autoPlay loop playsInline src={ad.imageData} className="size-full object-contain" />;
  }
  return <img src={ad.imageData} alt="Ad" className="size-full object-contain" />;
}
