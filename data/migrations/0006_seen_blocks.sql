-- An answer has also seen what the answers before it had seen, and the documents whose overviews went with a question.
-- The stored answers name only their own passages. The block ':p0:b0' stands for any block of its document.

UPDATE conversation_message AS answer SET sent_blocks_json = (
  SELECT json_group_array(block_id) FROM (
    SELECT seen.value AS block_id
    FROM conversation_message AS earlier, json_each(earlier.sent_blocks_json) AS seen
    WHERE earlier.conversation_id = answer.conversation_id AND earlier.seq <= answer.seq
      AND json_valid(earlier.sent_blocks_json)
    UNION
    SELECT document.id || ':p0:b0'
    FROM conversation_message AS question
    JOIN conversation ON conversation.id = question.conversation_id
    JOIN document ON document.project_id = conversation.project_id AND document.created_at <= question.created_at
    WHERE question.conversation_id = answer.conversation_id AND question.seq < answer.seq
      AND instr(question.context_json, '"tai_lieu.' || conversation.project_id)
    ORDER BY block_id
  )
)
WHERE role = 'assistant' AND text <> '';
