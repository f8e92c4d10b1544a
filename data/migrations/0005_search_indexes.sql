-- A search reads only the pieces of a document that it needs.

-- With the numbering, as with the labels of nodes and chunks, the names in a question are found in the index alone.
DROP INDEX document_section_by_document;
CREATE INDEX document_section_by_document ON document_section (document_id, id, numbering);
CREATE INDEX document_section_by_parent ON document_section (document_id, parent_id);
CREATE INDEX document_section_by_level ON document_section (document_id, level, ord);

DROP INDEX document_node_by_document;
CREATE INDEX document_node_by_document ON document_node (document_id, id, kind, label);

DROP INDEX document_edge_by_document;
CREATE INDEX document_edge_by_document ON document_edge (document_id, kind, from_id);

DROP INDEX document_chunk_by_document;
CREATE INDEX document_chunk_by_document ON document_chunk (document_id, ord, label);
CREATE INDEX document_chunk_by_section ON document_chunk (document_id, section_id, ord);
