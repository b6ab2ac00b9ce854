// Writes every note of the notes program into the folder that is the first argument: a JSON file for each, and the numbers
// that tell how far it is. The notes themselves are only read.
ObjC.import('Foundation')

const deletedFolders = ['Recently Deleted', '最近削除した項目']

function run(arguments) {
    const output = arguments[0]
    const write = (name, text) =>
        $(text).writeToFileAtomicallyEncodingError($(output + '/' + name), true, $.NSUTF8StringEncoding, null)
    const dateText = date => date ? date.toISOString() : ''

    const plan = plannedFolders(Application('Notes'))
    write('total.txt', String(plan.reduce((sum, { folder }) => sum + folder.notes.length, 0)))

    const seen = new Set()
    let index = 0
    let processed = 0
    let locked = 0
    for (const { folder, path } of plan) {
        const ids = folder.notes.id()
        if (ids.length === 0)
            continue
        // One question for all notes: each question goes to the other program, which takes its time.
        const names = folder.notes.name()
        const created = folder.notes.creationDate()
        const modified = folder.notes.modificationDate()
        const protectedNotes = folder.notes.passwordProtected()
        const bodies = readBodies(folder, ids, protectedNotes)
        ids.forEach((id, i) => {
            if (++processed % 10 === 0)
                write('progress.txt', String(processed))
            if (seen.has(id))
                return
            seen.add(id)
            if (protectedNotes[i]) {
                ++locked
                return
            }
            let html = bodies.get(id)
            if (html === undefined) {
                try {
                    html = folder.notes.byId(id).body()
                } catch (error) {
                    return
                }
            }
            ++index
            write(String(index).padStart(7, '0') + '.json', JSON.stringify({
                folder: path, name: names[i] || '', created: dateText(created[i]), modified: dateText(modified[i]), html: html || '',
            }))
        })
    }
    write('progress.txt', String(processed))
    write('locked.txt', String(locked))
    return ''
}

// The folders to read, those within others first, and where their notes go.
function plannedFolders(notes) {
    const plan = []
    const walk = (folder, path) => {
        for (const child of folder.folders()) {
            const name = child.name()
            if (!deletedFolders.includes(name))
                walk(child, path.concat(name))
        }
        plan.push({ folder, path })
    }
    const accounts = notes.accounts()
    for (const account of accounts) {
        const accountPath = accounts.length > 1 ? [account.name()] : []
        let defaultId = null
        try {
            defaultId = account.defaultFolder().id()
        } catch (error) {
            // Then the default folder is one like the others.
        }
        // The list may hold folders that lie within others of it.
        const folders = account.folders()
        const inner = new Set(folders.flatMap(folder => folder.folders().map(child => child.id())))
        for (const folder of folders) {
            const name = folder.name()
            if (!inner.has(folder.id()) && !deletedFolders.includes(name))
                walk(folder, folder.id() === defaultId ? accountPath : accountPath.concat(name))
        }
    }
    return plan
}

// The bodies of a folder's notes by their identifiers; empty when the program doesn't give them all at once.
function readBodies(folder, ids, protectedNotes) {
    try {
        if (!protectedNotes.includes(true)) {
            const bodies = folder.notes.body()
            return new Map(ids.map((id, i) => [id, bodies[i]]))
        }
        const open = folder.notes.whose({ passwordProtected: false })
        const bodies = open.body()
        return new Map(open.id().map((id, i) => [id, bodies[i]]))
    } catch (error) {
        return new Map()
    }
}
