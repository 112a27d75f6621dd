// Imported before anything else: formats of days and times keep the zone in which they were made.
process.env.TZ = 'Asia/Manila';
